type Publisher = (topic: string, payload: unknown) => void;

let publisher: Publisher | undefined;

/** Registers the web console's server as the one receiver of events, or takes it back. */
export function setWebConsoleEventPublisher(next: Publisher | undefined) {
  publisher = next;
}

/** Hands an event to the paired browsers; costs nothing when there are none. */
export function publishWebConsoleEvent(topic: string, payload?: unknown) {
  publisher?.(topic, payload);
}
