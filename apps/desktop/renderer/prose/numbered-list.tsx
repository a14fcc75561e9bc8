import { Children, type ComponentProps, isValidElement } from "react";

/** Its numbers stand beside the text, and need room for as many digits as the longest has. */
export function NumberedList({
  node: _node,
  start = 1,
  children,
  ...list
}: ComponentProps<"ol"> & { readonly node?: unknown }) {
  const items = Children.toArray(children).filter(isValidElement<{ value?: number }>);
  let last = start - 1;
  for (const { props } of items) last = props.value ?? last + 1;
  const digits = String(last).length;
  return (
    <ol
      {...list}
      start={start}
      data-streamdown="ordered-list"
      {...(digits > 2 && { style: { paddingInlineStart: `${digits + 1.5}ch` } })}
    >
      {children}
    </ol>
  );
}
