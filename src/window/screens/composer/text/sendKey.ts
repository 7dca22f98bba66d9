/** The fields that native and React key events share. */
export interface KeyPress {
  key: string;
  keyCode: number;
  isComposing: boolean;
  shiftKey: boolean;
  ctrlKey: boolean;
  metaKey: boolean;
  altKey: boolean;
}

/** While an input method is composing, Enter confirms its text. Some browsers only report this by key code 229. */
export const isComposingKey = ({ isComposing, keyCode }: KeyPress) => isComposing || keyCode === 229;

const modifiersOf = ({ shiftKey, ctrlKey, metaKey, altKey }: KeyPress) =>
  [shiftKey && 'Shift', ctrlKey && 'Ctrl', metaKey && 'Meta', altKey && 'Alt'].filter(Boolean).join('+');

/** Whether Enter with these modifiers sends, by the user's shortcut. */
export function isSendCombination(press: KeyPress, shortcut: string, isMac: boolean): boolean {
  if (press.key !== 'Enter' || shortcut === '') return false;
  const modifiers = modifiersOf(press);
  switch (shortcut) {
    case 'Shift+Enter':
      return modifiers === 'Shift';
    case 'Ctrl+Enter':
      return modifiers === (isMac ? 'Meta' : 'Ctrl');
    case 'Alt+Enter':
      return modifiers === 'Alt';
    default:
      return modifiers === '';
  }
}
