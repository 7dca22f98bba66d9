import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { errorText } from '@shared/errorText';
import { CONFIG_VALIDATION_FAILED, type OpenClawConfig, STALE_BASE_HASH } from '@shared/runtime';
import { log, rememberSecrets } from '../log';
import { withPlugins } from '../plugins/loadPlugins';
import { watchFile } from '../watchFile';
import { parseConfig } from './parseConfig';

const SETTLE_MS = 100;

/** The configuration for new runs. This class never writes the file. */
export class LiveConfig {
  current: OpenClawConfig = {};
  private text = '';
  private notes: string[] = [];

  constructor(
    private readonly path: string,
    private readonly variables: ReadonlyMap<string, string>,
    private readonly stateDir: string,
    private readonly taken: (config: OpenClawConfig) => void,
  ) {
    try {
      this.take(readFileSync(path, 'utf8'));
    } catch (error) {
      throw new Error(`${CONFIG_VALIDATION_FAILED} ${errorText(error)}`);
    }
  }

  get hash(): string {
    return createHash('sha256').update(this.text).digest('hex');
  }

  /** Applies a configuration that is already in the file. */
  set(raw: string, baseHash?: string): void {
    if (raw === this.text) return;
    if (baseHash && baseHash !== this.hash) throw new Error(STALE_BASE_HASH);
    this.take(raw);
    this.report();
  }

  /** Logs which parts of the configuration have no effect. */
  report(): void {
    for (const note of this.notes) log('config', note);
  }

  /** Lasts until a new configuration is applied. */
  enableSkill(id: string, enabled: boolean): void {
    const { skills } = this.current;
    const entries = { ...skills?.entries, [id]: { ...skills?.entries?.[id], enabled } };
    this.current = { ...this.current, skills: { ...skills, entries } };
  }

  watch(): () => void {
    let settling: NodeJS.Timeout | undefined;
    const unwatch = watchFile(this.path, () => {
      clearTimeout(settling);
      settling = setTimeout(() => this.reload(), SETTLE_MS);
    });
    return () => {
      clearTimeout(settling);
      unwatch();
    };
  }

  private reload(): void {
    try {
      const text = readFileSync(this.path, 'utf8');
      if (text === this.text) return;
      this.take(text);
      this.report();
    } catch {
      // Without the reason: beside the file's name it would look like the cause of any later crash.
      log('config', 'configuration not taken');
    }
  }

  private take(text: string): void {
    const parsed = parseConfig(text, this.variables);
    const { config, notes } = withPlugins(parsed.config, this.stateDir);
    rememberSecrets(Object.values(config.models?.providers ?? {}).map(provider => provider.apiKey));
    // Call this first. It throws if the JSON is no configuration, and then nothing may change.
    this.taken(config);
    this.current = config;
    this.text = text;
    this.notes = [...parsed.notes, ...notes];
  }
}
