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

/**
 * Runs among the page's own scripts. In a frame, the browser refuses cookies that are only meant for the site itself.
 * The shell protects the site's cookies in another way.
 */
function keepOwnCookies(): void {
  const own = Object.getOwnPropertyDescriptor(Document.prototype, 'cookie')!;
  const write = (text: string) =>
    own.set!.call(document, text.replace(/;\s*samesite\s*=\s*(lax|strict)\s*(?=;|$)/gi, ''));
  Object.defineProperty(Document.prototype, 'cookie', { ...own, set: text => write(String(text)) });

  type Options = { name: string; value: string; domain?: string; path?: string; expires?: number; sameSite?: string };
  const store = (globalThis as unknown as { CookieStore?: { prototype: { set(...args: unknown[]): Promise<void> } } })
    .CookieStore?.prototype;
  if (!store) return;
  const { set } = store;
  store.set = async function (this: unknown, ...args: unknown[]): Promise<void> {
    const [first, second] = args;
    const options = (typeof first === 'object' ? first : { name: String(first), value: String(second) }) as Options;
    const { name, value, domain, path = '/', expires, sameSite } = options;
    if (sameSite === 'none' || /[;\r\n]/.test(`${name}${value}${domain}${path}`)) return set.apply(this, args);
    const parts = [`${name}=${value}`, `path=${path}`];
    if (domain) parts.push(`domain=${domain}`);
    if (expires) parts.push(`expires=${new Date(expires).toUTCString()}`);
    if (location.protocol === 'https:') parts.push('secure');
    write(parts.join('; '));
  };
}

const inView = (script: string) => `if (window !== top && parent === top) { ${script} }`;

/** Runs in every page of a view, but not in frames inside it. */
export const guestSource = (script = '') => inView(`(${prepareGuest})();\n${script}\n`);

export const ownCookiesSource = () => inView(`(${keepOwnCookies})();`);
