import type { GuestHost } from '../types';

export const GUEST_WORLD = 'workbench-guest';
export const GUEST_BINDING = 'tellWorkbench';

/** The shell calls `receive` to deliver a message. */
type Receiver = GuestHost & { receive(message: unknown): void };

export type GuestReport = { message: unknown } | { title: string };

declare global {
  var guestHost: Receiver;
}

/** Runs isolated from the page's scripts. */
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

/** Runs in every page of a view, but not in frames inside it. */
export function guestSource(script = ''): string {
  return `if (window !== top && parent === top) { (${prepareGuest})();\n${script}\n}`;
}
