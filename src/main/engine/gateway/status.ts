/*
 * Keeps the engine's latest status and tells listeners when it is set. Errors, external errors and
 * their replacements go through `set`, which stores the record, clears the external mark and
 * passes listeners the same snapshot that the caller gets. Port and address are not stored: `get`
 * works them out on each read.
 */
import { OpenClawEnginePhase, type OpenClawEngineStatus } from '@shared/openclawEngine/records';
import { DEFAULT_OPENCLAW_VERSION, type OpenClawRuntimeMetadata } from '../installation/runtimeDirectory';

const MESSAGE_MAX_CHARS = 500;

export type StoredStatus = Omit<OpenClawEngineStatus, 'gatewayPort' | 'gatewayHttpUrl'>;

/** Describes the installation. Without one, the message says where it was expected. */
export function describeInstallation(
  runtime: OpenClawRuntimeMetadata,
  message = 'OpenClaw runtime is ready.',
): StoredStatus {
  if (runtime.root) {
    const version = runtime.version ?? DEFAULT_OPENCLAW_VERSION;
    return { phase: OpenClawEnginePhase.Ready, version, message, canRetry: false };
  }
  return {
    phase: OpenClawEnginePhase.NotInstalled,
    version: null,
    message: `Bundled OpenClaw runtime is missing. Expected: ${runtime.expectedPathHint}`,
    canRetry: true,
  };
}

/** The engine's status. Listeners are informed of every change. */
export class EngineStatus {
  private readonly listeners = new Set<(status: OpenClawEngineStatus) => void>();
  private stored: StoredStatus;
  /** Whether the shown error came from another part of the program. */
  private hasExternalError = false;

  constructor(
    first: StoredStatus,
    private readonly knownPort: () => number | null,
  ) {
    this.stored = first;
  }

  get phase(): OpenClawEnginePhase {
    return this.stored.phase;
  }

  get version(): string | null {
    return this.stored.version;
  }

  get(): OpenClawEngineStatus {
    const showsPort = this.phase === OpenClawEnginePhase.Running || this.phase === OpenClawEnginePhase.Starting;
    const gatewayPort = showsPort ? this.knownPort() : null;
    const gatewayHttpUrl = gatewayPort === null ? null : `http://localhost:${gatewayPort}/`;
    return { ...this.stored, gatewayPort, gatewayHttpUrl };
  }

  set({ message, ...next }: StoredStatus): OpenClawEngineStatus {
    // An empty message is left out entirely, and a longer one is cut to 500 characters.
    this.stored = message ? { ...next, message: message.slice(0, MESSAGE_MAX_CHARS) } : next;
    this.hasExternalError = false;
    const status = this.get();
    // Loops over a copy, so listeners can unsubscribe or add others during the round.
    for (const listener of [...this.listeners]) listener(status);
    return status;
  }

  setError(message: string): OpenClawEngineStatus {
    return this.set({ phase: OpenClawEnginePhase.Error, version: this.version, message, canRetry: true });
  }

  setExternalError(message: string, version: string | null): OpenClawEngineStatus {
    const status = this.set({ phase: OpenClawEnginePhase.Error, version, message, canRetry: true });
    // Must follow `set`, which clears the mark.
    this.hasExternalError = true;
    return status;
  }

  /** Replaces an error from another part of the program, but no other. */
  replaceExternalError(next: () => StoredStatus): void {
    // `next` is called only if the mark is set. `set` then clears it, so a second call does
    // nothing.
    if (this.hasExternalError) this.set(next());
  }

  onChange(listener: (status: OpenClawEngineStatus) => void): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }
}
