// A small window of its own for a short question, from anywhere on the desktop.

import { Send, Sparkles } from "lucide-react";
import { type KeyboardEvent, useCallback, useEffect, useLayoutEffect, useRef } from "react";
import { OpeningBox, useOpeningWindow } from "../conversation/composer/opening-box.tsx";
import { useCoreCommand, useCoreQuery, useRefetchOnFocus } from "../data/hooks.ts";
import { useOpenDetached } from "../data/open-conversation.ts";
import { AgentAvatar } from "../design/avatar/avatar.tsx";
import { Button } from "../design/button.tsx";
import { BodyTextarea } from "../design/input.tsx";
import { formatChord, isComposingEvent, platformName } from "../design/keys.ts";
import { isUnusedEscape } from "../design/panel-escape.ts";
import { SelectField } from "../design/select.tsx";
import { say } from "../design/spoken.ts";
import { catchStrayKeys } from "../design/stray-keys.ts";
import { useTypingForMain } from "../design/typed-for-main.ts";
import { useI18n } from "../i18n/provider.tsx";
import { useProgressText, useQuickQuestion } from "./quick-question.ts";
import { useBanners } from "./workbench/banners.tsx";

/** Wherever the focus is, and whatever the panel shows. */
export function usePanelEscape(isPanel: boolean): void {
  // The command toggles and has no form that only hides. It hides here because the key can reach
  // this window only while it is up.
  const { execute: toggle } = useCoreCommand("window.toggleQuickAsk");
  useEffect(() => {
    // Outside the panel no listener is added, and Escape keeps its usual meaning.
    if (!isPanel) return undefined;
    const hide = (event: globalThis.KeyboardEvent) => {
      // An Escape that something within the window has a use for is left to it, and doesn't take
      // the whole panel away.
      if (!isUnusedEscape(event)) return;
      event.preventDefault();
      void toggle({});
    };
    // Listens on the window itself, so no field needs a handler of its own for this key.
    addEventListener("keydown", hide);
    return () => removeEventListener("keydown", hide);
  }, [isPanel, toggle]);
}

interface QuickAskWindowProps {
  /** What is typed before the core has answered is for this one. */
  readonly initialWorkspaceId: string;
}

/**
 * Draws what useQuickQuestion holds: the text, who is asked, and the last question sent with its
 * progress. Enter or the button sends; the progress then becomes a line of news under the field,
 * and once there is something to look at, the conversation can be opened from here.
 */
export function QuickAskWindow({ initialWorkspaceId }: QuickAskWindowProps) {
  const { t } = useI18n();
  const shell = useCoreQuery(["shell"], "workspace.getShell", {}).data;
  // Text and agents both hang on this id, so it needs a value from the first render on.
  const workspaceId = shell?.active_workspace_id ?? initialWorkspaceId;
  const banners = useBanners(shell);
  const question = useQuickQuestion(workspaceId);
  const { agent, text, sent, progress } = question;
  const progressText = useProgressText();
  // A post still waiting in the outbox is on its way, a failed one isn't. Of the other kinds only
  // "sent" counts, so an agent that asks back, a stopped turn, a failure and an answer can all be
  // opened.
  const isOnItsWay =
    progress.kind === "posted" ? progress.post.status !== "failed" : progress.kind === "sent";
  const canRead = sent !== null && !isOnItsWay;
  // Null as long as no question was sent, which also keeps the field's description away.
  const news = sent && progressText(progress, sent.name);
  // Screen readers follow what is said of the field that they are in. Those of Linux don't follow
  // other news of a window that is younger than they are; on a Mac, it is the other way round.
  useEffect(() => (news && platformName === "macos" ? say(news) : undefined), [news]);
  const openDetached = useOpenDetached();
  const chord = useCoreQuery([], "system.getQuickAskShortcut", {});
  // The hint in the footer is asked for again when the window gets the focus, as the shortcut may
  // have been changed elsewhere meanwhile.
  useRefetchOnFocus([chord]);
  const shortcut = chord.data;
  const { opening, forget: forgetOpening } = useOpeningWindow();
  // Empty while the opening box stands in place of the field, which is why each use of it allows
  // for null.
  const field = useRef<HTMLTextAreaElement>(null);
  // Stays the same function between renders, so the focus listener below isn't removed and added
  // with each letter.
  const focusField = useCallback(() => field.current?.focus(), []);
  // Where the panel closes meanwhile, half a question was kept. People go on behind it.
  useLayoutEffect(() => {
    // Puts the caret behind the kept text before the first paint: after 12 letters it goes to 12.
    // It runs once, as later it would pull the caret away from where the person is typing.
    const end = field.current?.value.length ?? 0;
    field.current?.setSelectionRange(end, end);
  }, []);
  useEffect(() => catchStrayKeys(), []);
  useTypingForMain();
  // The panel is summoned to be typed into.
  useEffect(() => {
    addEventListener("focus", focusField);
    return () => removeEventListener("focus", focusField);
  }, [focusField]);

  // Not awaited: question.send takes the text out of the field before it first waits, so the next
  // question can be typed at once. A click on the button had moved the focus away, hence its
  // return. Blank text is turned down by question.send itself.
  const send = () => {
    void question.send();
    focusField();
  };
  const read = () => {
    if (!sent) return;
    // Takes the workspace from the sent question and not from the window, as the person may have
    // switched since.
    openDetached(sent.workspaceId, sent.convStreamId, sent.name);
    // The news and its button go with it, and Enter in an empty field no longer opens anything.
    question.forgetSent();
  };
  const onKeyDown = (event: KeyboardEvent) => {
    // Shift+Enter remains a line break, and an Enter that confirms a word in an input method
    // mustn't send half a sentence.
    if (event.key !== "Enter" || event.shiftKey || isComposingEvent(event.nativeEvent)) return;
    event.preventDefault();
    // Enter in a blank field opens the conversation once it can be read. With text in it, the same
    // key sends the next question, even if an answer is waiting.
    if (canRead && !text.trim()) read();
    else send();
  };
  return (
    <main className="flex h-screen flex-col overflow-hidden border bg-card">
      <header className="flex h-11 shrink-0 items-center gap-2 border-b px-4 [-webkit-app-region:drag]">
        <Sparkles className="size-4 text-brand" />
        <h1 className="font-semibold">Orvane Quick Ask</h1>
        <SelectField
          aria-label={agent.name}
          size="sm"
          value={agent.id}
          onValueChange={question.choose}
          finalFocus={field}
          options={question.agents.map(({ id, name, avatar }) => ({
            value: id,
            label: name,
            icon: <AgentAvatar name={name} avatar={avatar} size="xs" />,
          }))}
          className="ml-auto h-7 w-auto max-w-48 border-transparent bg-muted [-webkit-app-region:no-drag]"
        />
      </header>
      {banners}
      {opening ? (
        // The panel hides once that window has the focus.
        <OpeningBox
          opening={opening}
          onEnd={forgetOpening}
          aria-label={t("settings.agents.profile_start_thread")}
          className="min-h-0 grow resize-none bg-transparent px-4 py-3 text-prose outline-none"
        />
      ) : (
        <BodyTextarea
          ref={field}
          data-composer=""
          aria-description={news ?? undefined}
          autoFocus
          rows={5}
          aria-label={t("desktop.quick_ask.placeholder", { name: agent.name })}
          placeholder={t("desktop.quick_ask.placeholder", { name: agent.name })}
          value={text}
          onChange={(event) => question.write(event.target.value)}
          onKeyDown={onKeyDown}
          className="min-h-0 grow rounded-none border-0 bg-transparent px-4 py-3 focus-visible:ring-0"
        />
      )}
      {sent && (
        <div className="flex items-center gap-2 px-4 pb-2 text-muted-foreground">
          <AgentAvatar name={sent.name} avatar={sent.avatar} size="xs" />
          <p className="min-w-0 grow truncate">{news}</p>
          {canRead && (
            <Button size="sm" variant="outline" onClick={read}>
              {t("desktop.quick_ask.open")}
            </Button>
          )}
        </div>
      )}
      <footer className="flex h-11 shrink-0 items-center justify-between border-t px-4 text-faint-foreground text-xs">
        <span>
          {shortcut?.enabled &&
            !shortcut.conflict &&
            t("desktop.quick_ask.shortcut_hint", { shortcut: formatChord(shortcut.keys) })}
        </span>
        <Button size="sm" loading={question.pending} disabled={!question.canSend} onClick={send}>
          <Send /> {t("settings.threads.send")}
        </Button>
      </footer>
    </main>
  );
}
