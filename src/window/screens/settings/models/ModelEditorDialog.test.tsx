// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { ModelEditorDialog } from './ModelEditorDialog';
import { emptyModelForm } from './rules/modelForm';

// The press is played as raw DOM events, so whatever handlers the dialog attaches get their chance
// to close it.
test('a stray press beside the form costs nothing that was typed', async () => {
  // React warns about act() unless this global says that the environment supports it.
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  const onClose = vi.fn();
  const root = createRoot(document.createElement('div'));
  await act(async () =>
    root.render(<ModelEditorDialog initialForm={emptyModelForm} onSave={() => undefined} onClose={onClose} />),
  );
  // The root's div never joins the document, so finding the dialog here relies on it being
  // rendered elsewhere in the page. The backdrop is taken to be two levels above it; another
  // nesting breaks this lookup.
  const backdrop = document.querySelector('[role="dialog"]')!.parentElement!.parentElement!;
  await act(async () => {
    // Both events are sent because a dialog may close on either.
    for (const type of ['mousedown', 'click']) backdrop.dispatchEvent(new MouseEvent(type, { bubbles: true }));
  });
  expect(onClose).not.toHaveBeenCalled();
  await act(async () => root.unmount());
});
