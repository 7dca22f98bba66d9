import { DIALOG, type DialogRequest, ShellCall } from '../../wire';
import type { Link } from '../link';
import { element } from './elements';
import { fileDialog } from './fileDialog';
import { messageBox } from './messageBox';
import { STYLE } from './style';

/** Draws the dialogs of the shell. Several can be open at once. */
export function drawDialogs(link: Link): void {
  link.on(DIALOG, (request: DialogRequest) => {
    const host = element('div');
    const shadow = host.attachShadow({ mode: 'closed' });
    const sheet = new CSSStyleSheet();
    sheet.replaceSync(`${STYLE}:host { color-scheme: ${isDark() ? 'dark' : 'light'} }`);
    shadow.adoptedStyleSheets = [sheet];

    const answer = (value: unknown) => {
      removeEventListener('keydown', takeEscape, { capture: true });
      box.close(); // returns the focus, also to another dialog
      returnCursor();
      host.remove();
      link.invoke(ShellCall.DialogAnswer, request.id, value);
    };
    const { box, leave } =
      request.kind === 'message'
        ? messageBox(request, answer)
        : fileDialog(
            request,
            {
              list: path => link.invoke(ShellCall.ListFolder, request.id, path),
              createFolder: (parent, name) => link.invoke(ShellCall.CreateFolder, request.id, parent, name),
            },
            answer,
          );

    // The page may have a dialog of its own underneath. It must not react to these keys.
    const takeEscape = (event: KeyboardEvent) => {
      if (event.key !== 'Escape' || event.isComposing || document.activeElement !== host) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      leave();
    };
    addEventListener('keydown', takeEscape, { capture: true });
    box.addEventListener('cancel', event => event.preventDefault());
    for (const name of ['pointerdown', 'mousedown', 'focusin', 'focusout', 'keydown', 'keyup', 'click', 'wheel']) {
      host.addEventListener(name, event => event.stopPropagation());
    }

    shadow.append(box);
    document.documentElement.append(host);
    box.showModal();
  });
}

/** The browser returns the focus, but leaves the cursor in a field of the dialog: what is typed next would be lost. */
function returnCursor(): void {
  const { activeElement, documentElement } = document;
  // Besides the body, the dialogs stand there: one of them has kept its own cursor.
  if (!(activeElement instanceof HTMLElement) || activeElement.parentElement === documentElement) return;
  activeElement.blur();
  activeElement.focus({ preventScroll: true });
}

/** Follows the page's theme, which can differ from the system's. */
function isDark(): boolean {
  const { classList } = document.documentElement;
  if (classList.contains('dark')) return true;
  return !classList.contains('light') && matchMedia('(prefers-color-scheme: dark)').matches;
}
