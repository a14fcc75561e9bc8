// The few words of JSON schema in which tools tell models what they take.

export type Input = Readonly<Record<string, unknown>>;
type Schema = Readonly<Record<string, unknown>>;

export const text = (description?: string): Schema => ({
  type: "string",
  ...(description && { description }),
});

export const listOf = (items: Schema): Schema => ({ type: "array", items });

export const record = (
  properties: Readonly<Record<string, Schema>>,
  ...required: string[]
): Schema => ({
  type: "object",
  properties,
  ...(required.length > 0 && { required }),
});

/** Models send what they like. */
export const list = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : []);
