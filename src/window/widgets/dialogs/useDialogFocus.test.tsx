// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, onTestFinished, test, vi } from 'vitest';
import { useDialogFocus } from './useDialogFocus';

// React warns about updates inside `act` unless this global is set.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);

function Panel() {
  return (
    <div ref={useDialogFocus<HTMLDivElement>()} tabIndex={-1} role="dialog">
      <input />
    </div>
  );
}

test('a menu that closes late leaves the user where they have gone on in the dialog', async () => {
  const menuButton = document.body.appendChild(document.createElement('button'));
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  onTestFinished(async () => {
    await act(async () => root.unmount());
    document.body.replaceChildren();
  });
  await act(async () => root.render(<Panel />));
  const find = (selector: string) => document.querySelector<HTMLElement>(selector)!;
  // The hook focused the panel before it began to listen, so it remembers no element yet and falls
  // back to the panel.
  menuButton.focus();
  expect(document.activeElement).toBe(find('[role=dialog]'));
  find('input').focus();
  // Now the input is the last element focused inside, so the late focus goes back there.
  menuButton.focus();
  expect(document.activeElement).toBe(find('input'));
});
