interface GuestHost {
  send(message: unknown): void;
  listen(listener: (message: unknown) => void): void;
}

/** The connection that the shell gives to the script in an embedded page. */
export const { guestHost } = globalThis as unknown as { guestHost: GuestHost };
