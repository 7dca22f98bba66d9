import { isRecord, isSameJson } from '@shared/json';

export type MergeMode = 'merge' | 'overwrite';

export const resolveMergeMode = (flag: unknown): MergeMode => (flag === 'overwrite' ? 'overwrite' : 'merge');

/** The version that is completely imported. */
const IMPORTED_VERSION_KEY = 'enterprise_imported_version';
/** What is already there of a version that is not. */
const PROGRESS_KEY = 'enterprise_import_progress';

type Step = 'skills' | 'MCP servers';

interface Progress {
  version: unknown;
  steps: Partial<Record<Step, 'incomplete' | 'done'>>;
}

/** Imports what comes only once for each version of a package. What fails is tried again at the next start. */
export class VersionImport {
  private readonly isNew: boolean;
  private readonly progress: Progress;
  private hasFailed = false;

  constructor(
    private readonly store: { get(key: string): unknown; set(key: string, value: unknown): void },
    version: unknown = null,
  ) {
    this.isNew = !isSameJson(store.get(IMPORTED_VERSION_KEY) ?? null, version);
    const stored = store.get(PROGRESS_KEY);
    const isCurrent = isRecord(stored) && isSameJson(stored.version, version);
    this.progress = isCurrent ? (stored as unknown as Progress) : { version, steps: {} };
  }

  /** Runs a step that the package asks for. It returns whether it is complete, and throws if it has changed nothing. */
  async run(step: Step, flag: unknown, sync: (mode: MergeMode) => boolean | Promise<boolean>): Promise<void> {
    const { steps } = this.progress;
    if (!this.isNew || !flag || steps[step] === 'done') return;
    try {
      // A second attempt must not remove what the user has added since the first.
      const isComplete = await sync(steps[step] ? 'merge' : resolveMergeMode(flag));
      steps[step] = isComplete ? 'done' : 'incomplete';
      this.store.set(PROGRESS_KEY, this.progress);
      this.hasFailed ||= !isComplete;
    } catch (error) {
      console.error(`[Enterprise] failed to sync ${step}:`, error);
      this.hasFailed = true;
    }
  }

  end(): void {
    if (!this.isNew) console.info('[Enterprise] version unchanged, skipping file copy for skills and MCP');
    else if (!this.hasFailed) this.store.set(IMPORTED_VERSION_KEY, this.progress.version);
  }
}
