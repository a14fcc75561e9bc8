// The browser lets a page in a frame take the focus only while the person is busy there, which it
// takes them to be for some seconds after each click or key. They may type for somebody else by then.

/** To hand that right on uses it up, whoever it is for. */
const toNobody = { targetOrigin: "https://nobody.invalid", delegate: "fullscreen" };

/** `tell` hears when the right is gone, and with it that of the window around. */
function end(tell: () => void): void {
  if (!navigator.userActivation.isActive) return;
  window.postMessage("", toNobody);
  tell();
}

/** For a frame, once the focus has left it. */
export function endActivation(tell: () => void): void {
  // A field that loses the focus with its page hears of it before the window does.
  const onBlur = ({ isTrusted }: Event) => isTrusted && !document.hasFocus() && end(tell);
  addEventListener("blur", onBlur, { capture: true });
  // Some pages want no focus when they are pressed.
  const onPress = ({ isTrusted }: Event) =>
    isTrusted && setTimeout(() => !document.hasFocus() && end(tell));
  addEventListener("mouseup", onPress, { capture: true });
}

/**
 * For the window, which speaks for all of its frames: one that is busy hears too late that the focus
 * has left it, and the page around it never does. A press tells before the focus has gone anywhere.
 */
export function endActivationOfFrames(tell: () => void): void {
  let isAway = false;
  addEventListener("blur", ({ isTrusted }) => {
    isAway ||= isTrusted;
  });
  const onReturn = ({ isTrusted }: Event) => {
    if (!isTrusted || !isAway) return;
    isAway = false;
    end(tell);
  };
  addEventListener("pointerdown", onReturn, { capture: true });
  addEventListener("focus", onReturn);
}
