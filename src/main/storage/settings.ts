import { APP_CONFIG_KEY, type AppConfig } from '@shared/app/appConfig';
import type { SqliteStore } from './sqliteStore';

export type AppSettings = Partial<AppConfig>;

type Follower = (now: AppSettings, before: AppSettings) => unknown;

/** The user's settings. Each domain registers here what it does when they change. */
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

  /** Calls `apply` inside each write that changes the chosen part, whoever writes. The first to register is called first. */
  follow<Part>(choose: (settings: AppSettings) => Part, apply: (now: Part, before: Part) => unknown): void {
    this.followers.push(whenChanged(choose, apply));
  }

  /** Like `follow`, but only for writes of the window, after all others. The window waits for what `apply` returns. */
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
