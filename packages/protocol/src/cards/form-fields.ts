// The fields of a card's form: what a button submits of the state, and how the
// state comes back from what was submitted.

import type { UiSubmission } from "../records/messages.ts";
import { fillTemplate } from "./expression/evaluate.ts";
import { formatUiNumber, toUiText, type UiState, type UiValue } from "./expression/values.ts";
import { fieldLines, oneLine } from "./form-submission.ts";
import { childLists, type UiNode, type UiNodeOf, type UiOption } from "./spec/nodes.ts";

interface UiInputInfo {
  readonly type: UiNode["type"];
  /** Not filled yet. */
  readonly label: string;
  readonly options?: readonly UiOption[];
  /** What the control shows before there is a value. */
  readonly unset?: UiValue;
}

export type UiInputs = ReadonlyMap<string, UiInputInfo>;
type SubmittedField = UiSubmission["fields"][number];

/** Inputs go by the name of their state. If several have the same name, the first counts. */
export function collectUiInputs(nodes: readonly UiNode[]): UiInputs {
  const inputs = new Map<string, UiInputInfo>();
  const visit = (node: UiNode) => {
    if ("bind" in node && !inputs.has(node.bind)) {
      const info = { type: node.type, label: node.label || node.bind, ...shownUnset(node) };
      inputs.set(node.bind, "options" in node ? { ...info, options: node.options } : info);
    }
    childLists(node).flat().forEach(visit);
  };
  nodes.forEach(visit);
  return inputs;
}

function shownUnset(node: UiNode): Pick<UiInputInfo, "unset"> {
  if (node.type === "slider") return { unset: node.min };
  return node.type === "toggle" ? { unset: false } : {};
}

function uiInputDisplayValue(name: string, state: UiState, info?: UiInputInfo): string {
  const value = state[name] ?? info?.unset;
  const text = toUiText(value);
  const option = info?.options?.find((one) => one.value === text);
  if (option) return fillTemplate(option.label, state);
  if (typeof value === "boolean") return value ? "✓" : "✗";
  return typeof value === "number" ? formatUiNumber(value) : text;
}

export function uiSubmissionFields(
  button: UiNodeOf<"button">,
  state: UiState,
  inputs: UiInputs,
): SubmittedField[] {
  return (button.include ?? []).map((name) => {
    const info = inputs.get(name);
    const label = fillTemplate(info?.label ?? name, state);
    return { label, value: uiInputDisplayValue(name, state, info) };
  });
}

/** What a "send" button says that belongs to no form. */
export function uiPlainSendText(
  button: UiNodeOf<"button">,
  state: UiState,
  inputs: UiInputs,
): string {
  const fields = uiSubmissionFields(button, state, inputs);
  return [fillTemplate(button.label, state).trim(), ...fields.map((f) => `${f.label}: ${f.value}`)]
    .filter((line) => line !== "")
    .join("\n");
}

/** The state that was submitted, as far as the fields tell it. */
export function restoreUiState(
  fields: readonly SubmittedField[],
  nodes: readonly UiNode[],
  initial: UiState,
): UiState {
  const inputs = collectUiInputs(nodes);
  for (const button of formButtons(nodes)) {
    // Labels may be computed from other fields, which the first reading finds.
    const first = readForm(fields, button, inputs, initial);
    const state = readForm(fields, button, inputs, { ...initial, ...first });
    const again = uiSubmissionFields(button, { ...initial, ...state }, inputs);
    if (linesOf(again) === linesOf(fields)) return state;
  }
  // The card may have changed since: what still has its label keeps its value.
  const restored: [string, UiValue][] = [];
  const left = [...fields];
  for (const [name, info] of inputs) {
    const text = takeValue(left, oneLine(fillTemplate(info.label, initial)));
    const value = text === undefined ? undefined : readValue(text, name, initial, info);
    if (value !== undefined) restored.push([name, value]);
  }
  return Object.fromEntries(restored);
}

function formButtons(nodes: readonly UiNode[]): UiNodeOf<"button">[] {
  return nodes.flatMap((node) =>
    node.type === "button" && node.include?.length ? [node] : childLists(node).flatMap(formButtons),
  );
}

/** Fields come in the order in which their button names them. */
function readForm(
  fields: readonly SubmittedField[],
  { include = [] }: UiNodeOf<"button">,
  inputs: UiInputs,
  state: UiState,
): UiState {
  const values = include.flatMap((name, index): [string, UiValue][] => {
    const info = inputs.get(name);
    const label = fillTemplate(info?.label ?? name, state);
    const field = fields[index];
    // In older messages, a label may hold the sign that ends it.
    const parts = field ? lineOf(field).split(": ") : [];
    const text = parts.slice(oneLine(label).split(": ").length).join(": ");
    const value = readValue(text, name, state, info);
    return value === undefined ? [] : [[name, value]];
  });
  return Object.fromEntries(values);
}

const lineOf = (field: SubmittedField) => `${oneLine(field.label)}: ${field.value}`;

/** As messages keep them, whichever way they part labels from values. */
const linesOf = (fields: readonly SubmittedField[]) =>
  fieldLines(fields).join("\n").replaceAll(":\u00a0", ": ").trim();

/** Two inputs may have one label, and in older messages a label may hold the sign that ends it. */
function takeValue(left: SubmittedField[], label: string): string | undefined {
  const exact = left.findIndex((field) => field.label === label);
  const at = exact >= 0 ? exact : left.findIndex((f) => lineOf(f).startsWith(`${label}: `));
  const [field] = at < 0 ? [] : left.splice(at, 1);
  return field && lineOf(field).slice(label.length + 2);
}

function readValue(
  text: string,
  name: string,
  state: UiState,
  info?: UiInputInfo,
): UiValue | undefined {
  const initial = state[name];
  const type = info?.type;
  // The state may begin with a number, whatever its control takes.
  if (info?.options) {
    // An option's label may tell what was chosen.
    const chosen = info.options.find(
      ({ label, value }) =>
        oneLine(fillTemplate(label, { ...state, [name]: value })) === oneLine(text),
    );
    return chosen?.value ?? text;
  }
  if (type === "input") return text === toUiText(initial) ? initial : text;
  // A switch may begin with no value, or a number.
  const canSwitch = !type || type === "toggle" || typeof initial === "boolean";
  if (canSwitch && ["✓", "✗"].includes(text)) return text === "✓";
  if (type === "toggle") return text === "" ? null : undefined;
  const number = Number(text.replaceAll(",", ""));
  if (typeof initial === "number" || type === "number" || type === "slider") {
    if (text === "") return null;
    return Number.isNaN(number) ? undefined : number;
  }
  // Buttons may have set another kind of value than the first.
  return typeof initial !== "string" && formatUiNumber(number) === text ? number : text;
}
