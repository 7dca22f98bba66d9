import { APP_CONFIG_KEY, type AppConfig } from '@shared/app/appConfig';
import type { SqliteStore } from './sqliteStore';

export type AppSettings = Partial<AppConfig>;

type Follower = (now: AppSettings, before: AppSettings) => unknown;

/** The user's settings. Domains register here to be told about changes. */
export class Settings {
  private readonly followers: Follower[] = [];
  private readonly windowFollowers: Follower[] = [];

  constructor(private readonly store: Pick<SqliteStore, 'get' | 'set' | 'onDidChange'>) {
    store.onDidChange<AppSettings>(APP_CONFIG_KEY, (now, before) => {
      for (const follow of this.followers) follow(now ?? {}, before ?? {});
    });
  }

  get(): AppSettings {
    return this.store.get<AppSettings>(APP_CONFIG_KEY) ?? {};
  }

  /** Calls `apply` during each write that changes the chosen part. Called in the order of registration. */
  follow<Part>(choose: (settings: AppSettings) => Part, apply: (now: Part, before: Part) => unknown): void {
    this.followers.push(whenChanged(choose, apply));
  }

  /**
   * Like `follow`, but only for changes made in the window, and after all others. The window waits for the promise that
   * `apply` returns.
   */
  followWindow<Part>(choose: (settings: AppSettings) => Part, apply: (now: Part, before: Part) => unknown): void {
    this.windowFollowers.push(whenChanged(choose, apply));
  }

  async setFromWindow(now: AppSettings): Promise<void> {
    const before = this.get();
    this.store.set(APP_CONFIG_KEY, now);
    await Promise.all(this.windowFollowers.map(follow => follow(now ?? {}, before)));
  }
}

function whenChanged<Part>(
  choose: (settings: AppSettings) => Part,
  apply: (now: Part, before: Part) => unknown,
): Follower {
  return (now, before) => {
    const [next, previous] = [choose(now), choose(before)];
    return next === previous ? undefined : apply(next, previous);
  };
}
