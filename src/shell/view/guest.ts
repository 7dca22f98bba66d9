import type { GuestHost } from '../types';

export const GUEST_WORLD = 'workbench-guest';
export const GUEST_BINDING = 'tellWorkbench';

/** `receive` is for the shell: it hands a message to the listeners. */
type Receiver = GuestHost & { receive(message: unknown): void };

export type GuestReport = { message: unknown } | { title: string };

declare global {
  var guestHost: Receiver;
}

/** Runs in a world of its own beside the page's scripts, which see nothing of it. */
function prepareGuest(): void {
  const tell = (report: GuestReport) =>
    (globalThis as unknown as Record<string, (text: string) => void>).tellWorkbench!(JSON.stringify(report));
  const listeners: ((message: unknown) => void)[] = [];
  globalThis.guestHost = {
    send: message => tell({ message }),
    listen: listener => listeners.push(listener),
    receive: message => {
      for (const listener of listeners) listener(message);
    },
  };
  let title: string | undefined;
  const tellTitle = () => {
    if (document.title === title) return;
    title = document.title;
    tell({ title });
  };
  document.addEventListener('DOMContentLoaded', () => {
    tellTitle();
    new MutationObserver(tellTitle).observe(document.head, { childList: true, characterData: true, subtree: true });
  });
}

/** The script for every page of a view. Frames inside those pages are left alone. */
export function guestSource(script = ''): string {
  return `if (window !== top && parent === top) { (${prepareGuest})();\n${script}\n}`;
}
