/*
 * Builds the dialog for a message and answers with the index of the pressed button. The caller
 * gets the element and `leave`, which it calls for Escape, so that a key press ends in the same
 * `answer` as a click.
 */
import type { DialogRequest } from '../../wire';
import { element } from './elements';

type Message = Extract<DialogRequest, { kind: 'message' }>;

const SIGNS: Record<string, string> = { error: '!', warning: '!', question: '?', info: 'i' };
/**
 * Anchored at both ends, so that "No" matches but "Not now" doesn't.
 */
const WAY_OUT = /^(cancel|no|close|取消|否|关闭)$/i;

/** Returns the button that Escape presses: the one that cancels, or the only one. */
export function escapeButton(buttons: string[]): number | undefined {
  const wayOut = buttons.findIndex(label => WAY_OUT.test(label.trim()));
  if (wayOut >= 0) return wayOut;
  // With several buttons and no match, such as "Save" and "Discard", there is no safe guess, and
  // Escape leaves the dialog open.
  return buttons.length === 1 ? 0 : undefined;
}

export function messageBox({ type, title, message, buttons }: Message, answer: (button: number) => void) {
  const sign = SIGNS[type];
  const box = element(
    'dialog',
    { className: 'message', '@aria-labelledby': 'title', '@aria-describedby': 'text' },
    element(
      'div',
      { className: 'row' },
      sign && element('div', { className: `icon ${type}`, '@aria-hidden': true }, sign),
      element(
        'div',
        {},
        title && element('h1', { id: 'title' }, title),
        element('p', { id: 'text', className: title ? '' : 'alone' }, message),
      ),
    ),
    element(
      'footer',
      {},
      ...buttons.map((label, i) =>
        element(
          'button',
          { type: 'button', className: i === 0 ? 'main' : '', autofocus: i === 0, onclick: () => answer(i) },
          label,
        ),
      ),
    ),
  );
  const leave = () => {
    const button = escapeButton(buttons);
    if (button !== undefined) answer(button);
  };
  return { box, leave };
}
