// How the panel shows its file, and what can be done with it there.

import { FILES_PATH, MEDIA_FILES_PREFIX } from "@orvane/protocol/origins";
import type { AttachmentOpenRequest } from "@orvane/protocol/records/attachments";
import { useMemo, useState } from "react";
import { useCoreCommand } from "../../data/hooks.ts";
import { useHostComputerId } from "../../data/host-status.ts";
import { useLatest } from "../../data/latest.ts";
import { useWorkbenchActions } from "../../data/store/workbench-store.tsx";
import { openWebPage } from "../../data/web-page.ts";
import { useWorkspaceIdentity } from "../../data/workspace.ts";
import { useCopied } from "../../design/copied.ts";
import { artifactKindOf } from "../../design/files/kinds.ts";
import { isHtmlName, isMarkdownName, isSvgFile, withMediaMode } from "../../design/files/names.ts";
import { useToast } from "../../design/toast.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { useDownload } from "../files/download.ts";
import { delimitedKindOf } from "./delimited.ts";
import { type PanelAction, panelMenu } from "./panel-menu.ts";

/**
 * Holds the state of the panel's file view and joins it to the actions of the "More actions" menu.
 * The hook works out from the file's name, kind and place what it can offer, gives these facts to
 * panelMenu, and returns the items along with act, which runs the handler for a chosen id. The
 * loaded text comes back through onTextLoaded and makes copying possible. Mode, source and text
 * belong to one file, while wrapping and the refresh count go on from file to file.
 */
interface FileView {
  /** The file that the rest belongs to. */
  readonly of: string;
  readonly htmlMode: "run" | "source";
  readonly showSource: boolean;
  readonly text: string | null;
}

/** The file's address for the browser: neither this computer nor a service of people's own has one. */
function useMediaWebUrl(url: string): string | null {
  const { origin, at_service, join_origin } = useWorkspaceIdentity() ?? {};
  if (!origin || at_service || join_origin || !url.startsWith(MEDIA_FILES_PREFIX)) return null;
  // Only the prefix is exchanged: what follows it in the media address is put behind the
  // workspace's origin and FILES_PATH.
  return origin + FILES_PATH + url.slice(MEDIA_FILES_PREFIX.length);
}

interface Place {
  readonly workspaceId: string;
  readonly standaloneWindow: boolean;
}

export function useShownFile(
  file: AttachmentOpenRequest,
  { workspaceId, standaloneWindow }: Place,
) {
  const { t } = useI18n();
  const toast = useToast();
  const { openForwardDialog } = useWorkbenchActions();
  const download = useDownload();
  const { execute: openOutside, pending: isOpeningApp } = useCoreCommand(
    "system.openAttachmentExternal",
  );
  const { execute: reveal } = useCoreCommand("host.revealWorkspaceFile");
  const thisComputer = useHostComputerId(workspaceId);
  const { copied, copy } = useCopied();
  const { url, name, sizeBytes, mimeType, localPath, computerId } = file;
  const webUrl = useMediaWebUrl(url);
  const kind = artifactKindOf(file);
  const isHtml = isHtmlName(name);
  const isSvg = isSvgFile(file);
  const hasSource = isMarkdownName(name) || delimitedKindOf(name) !== undefined || isSvg;

  // Address and name together tell one file from another.
  const fresh: FileView = { of: `${url} ${name}`, htmlMode: "run", showSource: false, text: null };
  const [kept, setKept] = useState(fresh);
  // State kept for another file is passed over in the same render, so a new file never appears
  // with the old one's text or mode, and no effect has to reset it.
  const view = kept.of === fresh.of ? kept : fresh;
  // Writes the whole view under the current file, so the first change there also replaces what was
  // kept for the file before.
  const change = (next: Partial<FileView>) => setKept({ ...view, ...next });
  const [wrapLines, setWrapLines] = useState(false);
  const [refreshNonce, setRefreshNonce] = useState(0);

  const saveAs = useLatest(() => download(url, name));
  const openDefault = useLatest(() => void openOutside({ url, name }));
  const onTextLoaded = useLatest((text: string | null) => change({ text }));
  const actions: Record<PanelAction, () => void> = {
    refresh: () => setRefreshNonce(refreshNonce + 1),
    open_browser: () => {
      if (webUrl) openWebPage(withMediaMode(webUrl, "html"));
    },
    toggle_source: () => change({ showSource: !view.showSource }),
    toggle_wrap: () => setWrapLines(!wrapLines),
    copy_all: () => {
      // Null means that no text has been loaded; an empty text is still copied.
      if (view.text === null) return;
      void copy(view.text).then((done) => done && toast.success(t("desktop.preview.copied")));
    },
    forward: () => openForwardDialog({ url, name, mimeType, sizeBytes }),
    open_default: openDefault,
    reveal_finder: () => {
      const owner = computerId ?? thisComputer;
      if (owner && localPath) void reveal({ computerId: owner, filePath: localPath });
    },
    save_as: saveAs,
  };
  // A computer that isn't known on either side counts as this one. Revealing still needs a path
  // and at least one id: with "a" for the file and "b" for this computer it is not offered, with
  // "a" and none it is.
  const isHere = !computerId || !thisComputer || computerId === thisComputer;
  // Wrapping is offered where lines of text are on show: a page in source mode, a file with a
  // source while that is shown, or else plain text. The page is asked first, as its mode is kept
  // apart from showSource.
  const menu = panelMenu(
    {
      isRunningPage: isHtml && view.htmlMode === "run",
      hasWebAddress: webUrl !== null,
      hasSource,
      showSource: view.showSource,
      canWrap: isHtml ? view.htmlMode === "source" : hasSource ? view.showSource : kind === "text",
      wrapLines,
      canCopy: (kind === "text" || isSvg) && view.text !== null,
      copied,
      canForward: !standaloneWindow,
      canReveal: Boolean(localPath && (computerId ?? thisComputer)) && isHere,
    },
    t,
  );
  const { htmlMode, showSource } = view;
  // The same object is returned until one of the four values changes. The text is left out, so its
  // arrival alone doesn't give a new view.
  const textView = useMemo(
    () => ({ htmlMode, showSource, wrapLines, refreshNonce }),
    [htmlMode, showSource, wrapLines, refreshNonce],
  );
  return {
    view: textView,
    /** Null for what isn't a page. */
    htmlMode: isHtml ? htmlMode : null,
    setHtmlMode: (mode: FileView["htmlMode"]) => change({ htmlMode: mode }),
    onTextLoaded,
    menu,
    // Takes only the ids of panelMenu's entries; for another there is no function, and the call
    // throws.
    act: (id: string) => actions[id as PanelAction](),
    saveAs,
    openDefault,
    isOpeningApp,
  };
}
