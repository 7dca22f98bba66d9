/** Reads a line of JSON for each change of the icon, and prints one for each click. Runs in `osascript`. */
export const MAC_ICON = `ObjC.import('AppKit');
const LEFT_AND_RIGHT_UP = 1 << 2 | 1 << 4;
const RIGHT_UP = 4;
const CONTROL = 1 << 18;
const HEIGHT = 18;

const app = $.NSApplication.sharedApplication;
app.setActivationPolicy($.NSApplicationActivationPolicyAccessory);
const input = $.NSFileHandle.fileHandleWithStandardInput;
const output = $.NSFileHandle.fileHandleWithStandardOutput;
const item = $.NSStatusBar.systemStatusBar.statusItemWithLength($.NSVariableStatusItemLength);
let menu = $.NSMenu.alloc.init;
let shown = {};
let rest = '';

const say = message => output.writeData($(JSON.stringify(message) + '\\n').dataUsingEncoding($.NSUTF8StringEncoding));

function show(content) {
  if (content.icon !== shown.icon) {
    const image = $.NSImage.alloc.initWithContentsOfFile(content.icon);
    const { width, height } = image.size;
    if (height > HEIGHT) image.setSize({ width: width * HEIGHT / height, height: HEIGHT });
    image.setTemplate(false);
    item.button.setImage(image);
  }
  item.button.setToolTip(content.tooltip);
  menu = $.NSMenu.alloc.init;
  menu.setAutoenablesItems(false);
  content.items.forEach(({ label, separator, enabled, checked }, index) => {
    if (separator) return menu.addItem($.NSMenuItem.separatorItem);
    const entry = $.NSMenuItem.alloc.initWithTitleActionKeyEquivalent(label, 'chosen:', '');
    entry.setTarget(target);
    entry.setTag(index);
    entry.setEnabled(enabled);
    entry.setState(checked ? 1 : 0);
    menu.addItem(entry);
  });
  shown = content;
}

ObjC.registerSubclass({
  name: 'IconTarget',
  methods: {
    'pressed:': {
      types: ['void', ['id']],
      implementation() {
        const event = app.currentEvent;
        const wantsMenu = Number(event.type) === RIGHT_UP || (Number(event.modifierFlags) & CONTROL) !== 0;
        if (wantsMenu) item.popUpStatusItemMenu(menu);
        else say({});
      },
    },
    'chosen:': {
      types: ['void', ['id']],
      implementation(entry) {
        say({ menu: shown.menu, item: Number(entry.tag) });
      },
    },
    'heard:': {
      types: ['void', ['id']],
      implementation(notification) {
        const data = notification.userInfo.objectForKey($.NSFileHandleNotificationDataItem);
        if (Number(data.length) === 0) return app.terminate(null);
        // A character may be cut in two, so the bytes are kept as they are until a line is complete.
        rest += ObjC.unwrap($.NSString.alloc.initWithDataEncoding(data, $.NSISOLatin1StringEncoding));
        const lines = rest.split('\\n');
        rest = lines.pop();
        for (const line of lines) show(JSON.parse(decodeURIComponent(escape(line))));
        input.readInBackgroundAndNotify;
      },
    },
  },
});
const target = $.IconTarget.alloc.init;
item.button.setTarget(target);
item.button.setAction('pressed:');
item.button.sendActionOn(LEFT_AND_RIGHT_UP);
$.NSNotificationCenter.defaultCenter.addObserverSelectorNameObject(
  target, 'heard:', $.NSFileHandleReadCompletionNotification, input);
input.readInBackgroundAndNotify;
app.run;`;
