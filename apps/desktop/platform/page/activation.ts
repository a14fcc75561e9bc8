// The browser lets a page in a frame take the focus only while the person is busy there, which it
// takes them to be for some seconds after each click or key. They may type for somebody else by then.

/** To hand that right on uses it up, whoever it is for. */
const toNobody = { targetOrigin: "https://nobody.invalid", delegate: "fullscreen" };

/** `tell` hears when the right is gone, and with it that of the window around. */
export function endActivation(tell: () => void): void {
  const end = () => {
    if (!navigator.userActivation.isActive) return;
    window.postMessage("", toNobody);
    tell();
  };
  // A field that loses the focus with its page hears of it before the window does.
  const onBlur = ({ isTrusted }: Event) => isTrusted && !document.hasFocus() && end();
  addEventListener("blur", onBlur, { capture: true });
  // Some pages want no focus when they are pressed.
  const onPress = ({ isTrusted }: Event) =>
    isTrusted && setTimeout(() => !document.hasFocus() && end());
  addEventListener("mouseup", onPress, { capture: true });
}
