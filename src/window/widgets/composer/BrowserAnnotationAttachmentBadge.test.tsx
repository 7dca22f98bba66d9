// @vitest-environment happy-dom
import { type BrowserAnnotationBatch, ELEMENT_STYLE_DEFINITIONS } from '@shared/cowork/browserAnnotations';
import { installTestBridge } from '@support/windowBridge';
import { i18nService } from '@window/services/i18n';
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, onTestFinished, test, vi } from 'vitest';
import { BrowserAnnotationAttachmentBadge } from './BrowserAnnotationAttachmentBadge';

// React looks for this global before it accepts `act`; without it, the calls below would log
// warnings.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);

test('changes of an element are called as in the editor on its page', async () => {
  installTestBridge();
  i18nService.setLanguage('en', { persist: false });
  // Gives each known style a current value and no original one, so that all of them count as
  // changed and show a dash on the left.
  const current = Object.fromEntries(ELEMENT_STYLE_DEFINITIONS.map(({ key }) => [key, '1px']));
  const elementEdit = { canEditText: true, original: { text: 'Buy' }, current: { text: 'Buy now', ...current } };
  const annotation = { id: 'a', anchor: { kind: 'element', tagName: 'button' }, screenshot: {}, elementEdit };
  // The cast allows a batch with little more than the fields that the badge reads. The screenshot
  // has no status, so no picture is asked for.
  const batch = { id: 'b', pageTitle: 'Shop', annotations: [annotation] } as unknown as BrowserAnnotationBatch;
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  // Unmounting comes first, so that React cleans up while its container is still in the document.
  onTestFinished(async () => {
    await act(async () => root.unmount());
    document.body.replaceChildren();
  });
  await act(async () => root.render(<BrowserAnnotationAttachmentBadge draftKey="d" batches={[batch]} />));
  // The list is not there until the badge is unfolded.
  await act(async () => document.querySelector('button')!.click());
  const lines = [...document.querySelectorAll('li p')].map(({ textContent }) => textContent);
  // One line for each style and one for the text. The annotation has no comment, which would add
  // another paragraph.
  expect(lines).toHaveLength(ELEMENT_STYLE_DEFINITIONS.length + 1);
  expect(lines).toEqual(
    expect.arrayContaining(['Text: Buy → Buy now', 'Text colour: — → 1px', 'Padding Top: — → 1px']),
  );
  // The names are looked up under keys that begin like this, so a key shown in place of its text
  // would be caught here.
  expect(lines.join()).not.toContain('artifactBrowser');
});
