// One broken message or card must not take the timeline with it: its place
// shows a fallback, until a new version of the record arrives.

import { Component, type ReactNode } from "react";
import { useI18n } from "../i18n/provider.tsx";

interface ResettableProps {
  readonly resetKey: unknown;
  readonly fallback: ReactNode;
  readonly children: ReactNode;
}

interface ResettableState {
  readonly failed: boolean;
  /**
   * The key that failed belongs to. It is kept in the state because getDerivedStateFromProps sees
   * no earlier props.
   */
  readonly seenKey: unknown;
}

export class ResettableErrorBoundary extends Component<ResettableProps, ResettableState> {
  override state: ResettableState = { failed: false, seenKey: this.props.resetKey };

  /**
   * Only failed changes here; seenKey stays, so the failure remains tied to the key it happened
   * with.
   */
  static getDerivedStateFromError(): Partial<ResettableState> {
    return { failed: true };
  }

  /**
   * React calls this before every render. While the key is the same, null leaves the failure in
   * place; another key clears it and the children are tried again. Keys are compared by identity,
   * so a new object with equal contents counts as another.
   */
  static getDerivedStateFromProps(
    props: ResettableProps,
    state: ResettableState,
  ): ResettableState | null {
    return props.resetKey === state.seenKey ? null : { failed: false, seenKey: props.resetKey };
  }

  override render() {
    return this.state.failed ? this.props.fallback : this.props.children;
  }
}

/**
 * The message object itself is the key, not its id: a changed record keeps its id but should be
 * tried again.
 */
export function MessageErrorBoundary(props: {
  readonly message: { readonly id: string };
  readonly children: ReactNode;
}) {
  return (
    <ResettableErrorBoundary
      resetKey={props.message}
      fallback={
        <div
          data-message-id={props.message.id}
          className="px-4 py-2 text-center text-muted-foreground text-xs"
        >
          <RenderFailed />
        </div>
      }
    >
      {props.children}
    </ResettableErrorBoundary>
  );
}

export function UiCardErrorBoundary(props: {
  readonly spec: unknown;
  readonly children: ReactNode;
}) {
  return (
    <ResettableErrorBoundary
      resetKey={props.spec}
      fallback={
        <div className="rounded-lg border border-dashed px-3 py-2 text-muted-foreground text-xs">
          <RenderFailed />
        </div>
      }
    >
      {props.children}
    </ResettableErrorBoundary>
  );
}

/**
 * A component of its own, so its hook runs only once a fallback is really drawn.
 */
function RenderFailed() {
  const { t } = useI18n();
  return t("desktop.message.render_failed");
}
