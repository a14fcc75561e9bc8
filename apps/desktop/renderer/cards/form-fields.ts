// The fields of a card's form: what a button submits of the state, and how the
// state comes back from what was submitted.

import { fillTemplate } from "@orvane/protocol/cards/expression/evaluate";
import {
  type ExpressionValue,
  formatUiNumber,
  toUiText,
  type UiState,
  type UiValue,
} from "@orvane/protocol/cards/expression/values";
import {
  childLists,
  type UiNode,
  type UiNodeOf,
  type UiOption,
} from "@orvane/protocol/cards/spec/nodes";
import type { UiSubmission } from "@orvane/protocol/records/messages";
import { oneLine } from "./form-submission.ts";

interface UiInputInfo {
  readonly type: UiNode["type"];
  /** Not filled yet. */
  readonly label: string;
  readonly options?: readonly UiOption[];
}

export type UiInputs = ReadonlyMap<string, UiInputInfo>;
type SubmittedField = UiSubmission["fields"][number];

/** Inputs go by the name of their state. If several have the same name, the first counts. */
export function collectUiInputs(nodes: readonly UiNode[]): UiInputs {
  const inputs = new Map<string, UiInputInfo>();
  const visit = (node: UiNode) => {
    if ("bind" in node && !inputs.has(node.bind)) {
      const info = { type: node.type, label: node.label || node.bind };
      inputs.set(node.bind, "options" in node ? { ...info, options: node.options } : info);
    }
    childLists(node).flat().forEach(visit);
  };
  nodes.forEach(visit);
  return inputs;
}

function uiInputDisplayValue(value: ExpressionValue, info?: UiInputInfo): string {
  if (typeof value === "boolean") return value ? "✓" : "✗";
  if (typeof value === "number") return formatUiNumber(value);
  const text = toUiText(value);
  return info?.options?.find((option) => option.value === text)?.label ?? text;
}

export function uiSubmissionFields(
  button: UiNodeOf<"button">,
  state: UiState,
  inputs: UiInputs,
): SubmittedField[] {
  return (button.include ?? []).map((name) => {
    const info = inputs.get(name);
    const label = fillTemplate(info?.label ?? name, state);
    return { label, value: uiInputDisplayValue(state[name], info) };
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

export function restoreUiState(
  fields: readonly SubmittedField[],
  nodes: readonly UiNode[],
  initial: UiState,
): UiState {
  const restored: [string, UiValue][] = [];
  const left = [...fields];
  for (const [name, info] of collectUiInputs(nodes)) {
    const text = takeValue(left, oneLine(fillTemplate(info.label, initial)));
    const value = text === undefined ? undefined : readValue(text, initial[name], info);
    if (value !== undefined) restored.push([name, value]);
  }
  return Object.fromEntries(restored);
}

/** Two inputs may have one label, and a label may hold the sign that ends it in the message. */
function takeValue(left: SubmittedField[], label: string): string | undefined {
  const lineOf = (field: SubmittedField) => `${field.label}: ${field.value}`;
  const exact = left.findIndex((field) => field.label === label);
  const at = exact >= 0 ? exact : left.findIndex((f) => lineOf(f).startsWith(`${label}: `));
  const [field] = at < 0 ? [] : left.splice(at, 1);
  return field && lineOf(field).slice(label.length + 2);
}

function readValue(
  text: string,
  initial: ExpressionValue,
  { type, options }: UiInputInfo,
): UiValue | undefined {
  // A switch may begin with no value, or a number.
  const isSwitched = type === "toggle" && ["✓", "✗"].includes(text);
  if (isSwitched || typeof initial === "boolean") return text === "✓";
  if (typeof initial === "number") {
    if (text === "") return null;
    const number = Number(text.replaceAll(",", ""));
    return Number.isNaN(number) ? undefined : number;
  }
  return options?.find((option) => option.label === text)?.value ?? text;
}
