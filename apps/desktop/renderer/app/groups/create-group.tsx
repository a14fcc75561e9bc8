// A new group: its name, who can see it, and who is in it from the start.

import { nameFrom } from "@orvane/protocol/names";
import { type GroupVisibility, LONGEST_GROUP_NAME } from "@orvane/protocol/records/groups";
import { Globe, Lock, type LucideIcon } from "lucide-react";
import {
  type Dispatch,
  type FormEvent,
  type KeyboardEvent,
  memo,
  type SetStateAction,
  useState,
} from "react";
import { flushSync } from "react-dom";
import { useCoreCommand } from "../../data/hooks.ts";
import {
  useGoTo,
  useWorkbenchActions,
  useWorkbenchState,
  useWorkspaceId,
} from "../../data/store/workbench-store.tsx";
import { useTyped } from "../../data/typed-texts.ts";
import { useWorkspaceIdentity } from "../../data/workspace.ts";
import { Button } from "../../design/button.tsx";
import { mergeClassNames } from "../../design/class-names.ts";
import {
  Dialog,
  DialogContent,
  DialogFooter,
  DialogTitle,
  useUnsaved,
} from "../../design/dialog.tsx";
import { Field } from "../../design/field.tsx";
import { Input } from "../../design/input.tsx";
import { isComposingEvent } from "../../design/keys.ts";
import { SearchField } from "../../design/search-field.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { PickSections, searchPickable, usePickable, withToggled } from "./member-picks.tsx";

/**
 * The radios are drawn in this order, and each value also completes the translation keys of its
 * title and hint.
 */
const visibilities: readonly (readonly [value: GroupVisibility, icon: LucideIcon])[] = [
  ["private", Lock],
  ["public", Globe],
];

const NAME_ID = "new-group-name";

/**
 * Holds what has to outlast one filling of the form: the chosen visibility and the picks of a
 * failed attempt. The form closes the dialog before the request starts, so the request runs from
 * here, and a failure opens the dialog again.
 */
export function CreateGroupDialog() {
  const open = useWorkbenchState((state) => state.newChatOpen);
  const { setNewChatOpen } = useWorkbenchActions();
  const { t } = useI18n();
  const workspaceId = useWorkspaceId();
  const goTo = useGoTo();
  const { execute } = useCoreCommand("POST /api/app/groups", {
    failed: t("settings.chat.action_failed"),
    reasons: { foreign_member: t("settings.chat.group_member_unavailable") },
  });
  // Kept above the form, so the choice stays when the form is drawn anew under another workspace
  // key.
  const [visibility, setVisibility] = useState<GroupVisibility>("private");
  /** Those of a group that could not be made. */
  const [refused, setRefused] = useState<ReadonlySet<string>>(new Set());
  // What is typed from here on is for the new group.
  const create = ({ forget, picks, ...body }: NewGroup) =>
    goTo({
      makes: "group",
      // Gives goTo the place to go once the group exists. An answer with group id 5 becomes
      // "group:5", and a failure becomes null.
      find: async () => {
        const result = await execute({ workspaceId, body });
        // GroupForm reads firstPicks only when it mounts, so the picks are stored before the
        // dialog is opened again.
        setRefused(result.ok ? new Set() : picks);
        // The typed name is dropped only after success, so that a second try still finds it.
        if (result.ok) forget();
        else setNewChatOpen(true);
        return result.ok ? `group:${result.data.group.id}` : null;
      },
    });
  return (
    <Dialog open={open} onOpenChange={setNewChatOpen}>
      <DialogContent className="sm:max-w-lg">
        <GroupForm
          key={workspaceId}
          visibility={visibility}
          onVisibility={setVisibility}
          firstPicks={refused}
          onCreate={create}
          onClose={() => {
            // Closing clears these, or the next new group would start with the picks of a failed
            // one. Submitting closes too, but a failure then sets them again.
            setRefused(new Set());
            setNewChatOpen(false);
          }}
        />
      </DialogContent>
    </Dialog>
  );
}

/**
 * What the form hands over on submit. The name, visibility and bare ids make up the request body.
 * Picks and forget are split off before sending: picks hold prefixed keys such as "user:7" and
 * serve to fill the form again.
 */
interface NewGroup {
  readonly name: string;
  readonly visibility: GroupVisibility;
  readonly agent_ids: readonly string[];
  readonly user_ids: readonly string[];
  readonly picks: ReadonlySet<string>;
  /** To be called once it exists. */
  readonly forget: () => void;
}

interface GroupFormProps {
  readonly visibility: GroupVisibility;
  readonly onVisibility: (visibility: GroupVisibility) => void;
  readonly firstPicks: ReadonlySet<string>;
  readonly onCreate: (group: NewGroup) => void;
  readonly onClose: () => void;
}

/**
 * Collects the name, visibility and first members. Typed text lives in useTyped under a key for
 * each workspace, whereas picks are plain state that starts from firstPicks. Later changes to
 * firstPicks don't reach a form that is already mounted.
 */
function GroupForm({ visibility, onVisibility, firstPicks, onCreate, onClose }: GroupFormProps) {
  const { t, formatList } = useI18n();
  const workspaceId = useWorkspaceId();
  const { agents, people } = usePickable();
  const viewer = useWorkspaceIdentity();
  const { typed, type, forget } = useTyped<"name">(`new-group/${workspaceId}`);
  const { name = "" } = typed;
  const [touched, setTouched] = useState(false);
  const [picks, setPicks] = useState(firstPicks);
  const isPrivate = visibility === "private";
  // Judged by what nameFrom leaves, as this is also what gets sent. A name that it reduces to
  // nothing counts as missing even though the field holds text.
  const isNameless = nameFrom(name) === "";
  useUnsaved(!isNameless || picks.size > 0, forget);
  const pickedAgents = agents.filter(({ key }) => picks.has(key));
  // The viewer is left out of both the request and the names in the footer, even if their key is
  // among the picks.
  const pickedPeople = people.filter(({ key, id }) => picks.has(key) && id !== viewer?.user_id);
  const names = [...pickedAgents, ...pickedPeople].map((one) => one.name);

  const end = () => {
    forget();
    onClose();
  };
  // Submits by closing first and handing over afterwards. The button stays enabled without a name,
  // so this check is what holds back a nameless group.
  const create = (event: FormEvent) => {
    event.preventDefault();
    // Set before the check, so that a submit without a name turns the hint into an error.
    setTouched(true);
    if (isNameless) return;
    // The message box takes no keys from below a dialog.
    flushSync(onClose);
    // A public group is sent without members. The picks themselves stay in state when the
    // visibility changes, so going to public and back to private brings them back.
    onCreate({
      name: nameFrom(name),
      visibility,
      agent_ids: isPrivate ? pickedAgents.map(({ id }) => id) : [],
      user_ids: isPrivate ? pickedPeople.map(({ id }) => id) : [],
      picks,
      forget,
    });
  };
  // False once there is a name, otherwise the end of a translation key. An untouched empty field
  // shows the hint, and a touched one the error.
  const nameHint =
    isNameless && (touched ? "group_name_required_error" : "group_name_required_hint");
  // In the search below the name, Enter alone picks somebody.
  const onKeyDown = (event: KeyboardEvent<HTMLFormElement>) => {
    // Ctrl or Cmd with Enter submits from anywhere in the form, including the search field, whose
    // own handler lets that combination through.
    if (event.key !== "Enter" || !(event.ctrlKey || event.metaKey)) return;
    event.preventDefault();
    // Unlike submit(), requestSubmit() fires the submit event, so create runs as it does for the
    // button.
    event.currentTarget.requestSubmit();
  };
  return (
    <form
      noValidate
      onKeyDown={onKeyDown}
      onSubmit={create}
      className="flex min-h-0 flex-col gap-4"
    >
      <DialogTitle>{t("settings.chat.new_group")}</DialogTitle>
      <div className="-mx-5 flex min-h-0 flex-col gap-4 overflow-y-auto px-5 py-1">
        <Field label={t("settings.chat.group_name_required_label")} htmlFor={NAME_ID}>
          <Input
            id={NAME_ID}
            autoFocus
            maxLength={LONGEST_GROUP_NAME}
            value={name}
            placeholder={t("settings.chat.group_name_placeholder")}
            aria-invalid={(touched && isNameless) || undefined}
            onChange={(event) => type({ name: event.target.value })}
            onBlur={() => name !== "" && setTouched(true)}
          />
          <p
            aria-live="polite"
            className={mergeClassNames(
              "h-4 text-muted-foreground text-xs",
              touched && "text-destructive",
            )}
          >
            {nameHint && t(`settings.chat.${nameHint}`)}
          </p>
        </Field>
        <fieldset className="grid shrink-0 grid-cols-2 gap-2">
          {visibilities.map(([value, Icon]) => (
            <label
              key={value}
              className="flex items-start gap-2.5 rounded-xl border p-3 has-checked:border-primary has-focus-visible:ring-2 has-focus-visible:ring-ring/40 has-checked:bg-primary-soft"
            >
              <input
                type="radio"
                name="visibility"
                value={value}
                checked={value === visibility}
                onChange={() => onVisibility(value)}
                className="sr-only"
              />
              <Icon className="mt-0.5 size-4 shrink-0" />
              <span>
                <span className="block font-medium">
                  {t(`settings.chat.group_visibility_${value}`)}
                </span>
                <span className="block text-muted-foreground text-xs">
                  {t(`settings.chat.group_visibility_${value}_hint`)}
                </span>
              </span>
            </label>
          ))}
        </fieldset>
        {isPrivate && <MemberPicks picks={picks} setPicks={setPicks} />}
      </div>
      <DialogFooter className="items-center">
        <span title={formatList(names)} className="mr-auto min-w-0 truncate text-muted-foreground">
          {isPrivate && formatList(names)}
        </span>
        <Button variant="outline" onClick={end}>
          {t("settings.chat.group_cancel")}
        </Button>
        <Button type="submit">{t("settings.chat.group_create")}</Button>
      </DialogFooter>
    </form>
  );
}

/**
 * Both props keep their identity while the name is typed, since setPicks is the state setter
 * itself. Wrapping it in an inline function would defeat the memo below.
 */
interface MemberPicksProps {
  readonly picks: ReadonlySet<string>;
  readonly setPicks: Dispatch<SetStateAction<ReadonlySet<string>>>;
}

/** The name above is typed without drawing this anew. */
const MemberPicks = memo(({ picks, setPicks }: MemberPicksProps) => {
  const { t } = useI18n();
  const viewer = useWorkspaceIdentity();
  const pickable = usePickable();
  const [search, setSearch] = useState("");
  // The viewer's own key, in the same form as the keys in picks. The list gets it as the certain
  // entry, and Enter passes over it.
  const own = `user:${viewer?.user_id}`;
  const shown = searchPickable(pickable, search);
  const onKeyDown = (event: KeyboardEvent<HTMLInputElement>) => {
    if (event.key !== "Enter" || event.ctrlKey || event.metaKey) return;
    // While an input method is composing, Enter confirms the text and must not pick anybody.
    if (isComposingEvent(event.nativeEvent)) return;
    // Comes before the check for an empty search, because Enter in this field would otherwise
    // submit the whole form.
    event.preventDefault();
    // Agents come before people, as in the names in the footer. With one agent and two people
    // shown, Enter takes the agent.
    const first = [...shown.agents, ...shown.people].find(({ key }) => key !== own);
    if (search.trim() === "" || !first) return;
    // Starts from the latest picks rather than those of this render. The search is then cleared,
    // ready for the next name.
    setPicks((known) => withToggled(known, first.key));
    setSearch("");
  };
  return (
    <div className="flex min-h-56 flex-col gap-2">
      <SearchField
        placeholder={t("settings.chat.group_add_search")}
        value={search}
        onValueChange={setSearch}
        onKeyDown={onKeyDown}
      />
      <PickSections
        className="max-h-56"
        shown={shown}
        picks={picks}
        onPicks={setPicks}
        certain={{ key: own, note: t("settings.chat.group_creator_self") }}
      />
      <p className="text-muted-foreground text-xs">{t("settings.chat.group_creator_hint")}</p>
    </div>
  );
});
