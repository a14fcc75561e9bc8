// What counts as read: a conversation that some window holds open while that
// window has the focus.

export class Reading {
  /**
   * Kept by window, since two windows may hold the same conversation: closing it in one leaves it
   * open in the other.
   */
  private readonly openByWindow = new Map<string, Set<string>>();
  private focusedWindow: string | null = null;

  open(windowId: string, conversationId: string): void {
    const open = this.openByWindow.get(windowId);
    if (open) open.add(conversationId);
    else this.openByWindow.set(windowId, new Set([conversationId]));
  }

  close(windowId: string, conversationId: string): void {
    this.openByWindow.get(windowId)?.delete(conversationId);
  }

  closeWindow(windowId: string): void {
    this.openByWindow.delete(windowId);
  }

  focus(windowId: string | null): void {
    this.focusedWindow = windowId;
  }

  isRead(conversationId: string): boolean {
    return this.beingRead().has(conversationId);
  }

  beingRead(): ReadonlySet<string> {
    // Nothing is read without a focused window, or when that window holds nothing open. Otherwise
    // this is the live set, which later calls of open and close still change.
    return (this.focusedWindow !== null && this.openByWindow.get(this.focusedWindow)) || new Set();
  }
}
