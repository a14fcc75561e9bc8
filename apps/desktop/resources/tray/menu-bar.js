// Holds the application's icon in a Mac's menu bar, as `osascript -l JavaScript` runs it.
// Reads menus, a line of JSON each, and writes the number of the item that was chosen.
// Without anybody who writes it ends.

/* global $, ObjC */
ObjC.import("AppKit");

// biome-ignore lint/correctness/noUnusedVariables: osascript calls it
function run([image]) {
  const application = $.NSApplication.sharedApplication;
  // An accessory has no icon in the Dock and no menu bar of its own.
  application.setActivationPolicy($.NSApplicationActivationPolicyAccessory);
  const picture = $.NSImage.alloc.initWithContentsOfFile(image);
  picture.setSize($.NSMakeSize(18, 18));
  picture.setTemplate(true);
  const icon = $.NSStatusBar.systemStatusBar.statusItemWithLength($.NSVariableStatusItemLength);
  icon.button.setImage(picture);

  const input = $.NSFileHandle.fileHandleWithStandardInput;
  const output = $.NSFileHandle.fileHandleWithStandardOutput;
  let rest = "";

  const show = ({ tooltip, items }) => {
    icon.button.setToolTip(tooltip);
    const menu = $.NSMenu.alloc.init;
    // Otherwise AppKit would decide by itself which items are enabled, and override what each item
    // says.
    menu.setAutoenablesItems(false);
    for (const { id, label, enabled } of items) {
      // An item without a label is a line between groups.
      if (label === undefined) {
        menu.addItem($.NSMenuItem.separatorItem);
        continue;
      }
      const entry = $.NSMenuItem.alloc.initWithTitleActionKeyEquivalent(label, "choose:", "");
      entry.setTarget(listener);
      // The tag carries the item's number to "choose:", which writes it out with a line break.
      entry.setTag(id);
      entry.setEnabled(enabled);
      menu.addItem(entry);
    }
    icon.setMenu(menu);
  };

  const hear = (data) => {
    // A read that brings no bytes means that the other side has closed the input.
    if (Number(data.length) === 0) {
      application.terminate(null);
      return;
    }
    const text = $.NSString.alloc.initWithDataEncoding(data, $.NSUTF8StringEncoding).js;
    const lines = (rest + text).split("\n");
    // A read may end in the middle of a line. What follows the last line break waits here for the
    // next read; it is empty if the line was whole.
    rest = lines.pop();
    // Each line describes a whole menu, so of several that came together only the newest counts.
    if (lines.length > 0) show(JSON.parse(lines[lines.length - 1]));
    // One request brings one notification, so each read has to ask for the next.
    input.readInBackgroundAndNotify;
  };

  ObjC.registerSubclass({
    name: "OrvaneMenuBar",
    methods: {
      "choose:": {
        types: ["void", ["id"]],
        implementation: (entry) =>
          output.writeData($(`${entry.tag}\n`).dataUsingEncoding($.NSUTF8StringEncoding)),
      },
      "hear:": {
        types: ["void", ["id"]],
        implementation: (notification) =>
          hear(notification.userInfo.objectForKey($.NSFileHandleNotificationDataItem)),
      },
    },
  });
  // The functions above use this only once events arrive, which is after run has begun.
  const listener = $.OrvaneMenuBar.alloc.init;
  $.NSNotificationCenter.defaultCenter.addObserverSelectorNameObject(
    listener,
    "hear:",
    $.NSFileHandleReadCompletionNotification,
    input,
  );
  input.readInBackgroundAndNotify;
  application.run;
}
