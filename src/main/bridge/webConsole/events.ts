type Publisher = (topic: string, payload: unknown) => void;

let publisher: Publisher | undefined;

/** Sets the function that receives all events for the web console. Undefined removes it. */
export function setWebConsoleEventPublisher(next: Publisher | undefined) {
  publisher = next;
}

/** Sends an event to the paired browsers. */
export function publishWebConsoleEvent(topic: string, payload?: unknown) {
  publisher?.(topic, payload);
}
