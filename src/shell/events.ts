import type { On } from './types';

type Listener = (...args: any[]) => void;

/** Keeps the listeners of one object. Its member `on` is `events.on`. */
export class Events<E> {
  private listeners = new Map<keyof E, Listener[]>();

  readonly on: On<E> = (event, listener) => {
    // Wrapped, so that a listener can be registered twice and removed once.
    const entry: Listener = (...args) => (listener as Listener)(...args);
    this.listeners.set(event, [...(this.listeners.get(event) ?? []), entry]);
    return () => {
      // Replace the list instead of changing it: a listener may remove itself while `emit` walks the list.
      const rest = this.listeners.get(event)?.filter(other => other !== entry) ?? [];
      this.listeners.set(event, rest);
    };
  };

  emit<K extends keyof E>(event: K, ...args: E[K] extends (...args: infer A) => void ? A : never): void {
    this.raise(event, args);
  }

  /** Raises an event that listeners can cancel. Returns whether one did. */
  ask<K extends keyof E>(event: K): boolean {
    let cancelled = false;
    const cancel = () => {
      cancelled = true;
    };
    this.raise(event, [cancel]);
    return cancelled;
  }

  private raise(event: keyof E, args: unknown[]): void {
    for (const listener of this.listeners.get(event) ?? []) {
      try {
        listener(...args);
      } catch (error) {
        console.error(`[Shell] A listener of "${String(event)}" failed:`, error);
      }
    }
  }
}
