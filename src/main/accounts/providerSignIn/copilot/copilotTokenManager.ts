import { AccountRefusedError, type CopilotAccess, type CopilotTokens } from '../../types';
import type { CopilotTokenAnswer } from './githubCopilotAuth';

export interface CopilotTokenState extends CopilotAccess {
  expiresAt: number;
}

const RENEW_BEFORE_EXPIRY_MS = 5 * 60_000;
const SHORTEST_DELAY_MS = 10_000;
/** Timers with a longer delay fire at once. */
const LONGEST_DELAY_MS = 2 ** 31 - 1;
const RETRY_AFTER_MS = 60_000;

export interface CopilotTokenManagerDeps {
  /** The token of the user's sign-in. */
  getGithubToken(): string | undefined;
  getCopilotToken(githubToken: string): Promise<CopilotTokenAnswer>;
}

type Listener = (state: CopilotTokenState) => void;

/** Keeps the short-lived token for the Copilot API and renews it before it expires. */
export class CopilotTokenManager implements CopilotTokens {
  private state?: CopilotTokenState;
  private timer?: NodeJS.Timeout;
  private renewal?: Promise<CopilotTokenState>;
  private listeners: readonly Listener[] = [];

  constructor(private readonly deps: CopilotTokenManagerDeps) {}

  setCopilotTokenState(state: CopilotTokenState) {
    this.state = state;
    const delay = Math.max(SHORTEST_DELAY_MS, state.expiresAt - RENEW_BEFORE_EXPIRY_MS - Date.now());
    console.log(`[CopilotTokenManager] scheduling token refresh in ${Math.round(delay / 1000)}s`);
    this.schedule(Math.min(delay, LONGEST_DELAY_MS), error => {
      console.warn('[CopilotTokenManager] scheduled refresh failed, retrying in 60s:', error);
      this.schedule(RETRY_AFTER_MS, failure => {
        console.error('[CopilotTokenManager] retry refresh also failed:', failure);
      });
    });
  }

  clearCopilotTokenState() {
    this.state = undefined;
    clearTimeout(this.timer);
  }

  getCurrentCopilotToken(): CopilotTokenState | null {
    return this.state ?? null;
  }

  /** Whoever asks during a renewal gets the result of that one. */
  refreshCopilotTokenNow(): Promise<CopilotTokenState> {
    this.renewal ??= this.renew().finally(() => {
      this.renewal = undefined;
    });
    return this.renewal;
  }

  /** The listener hears of renewals, not of sign-ins. Returns what removes it. */
  onCopilotTokenRefreshed(listener: Listener): () => void {
    this.listeners = [...this.listeners, listener];
    return () => {
      this.listeners = this.listeners.filter(other => other !== listener);
    };
  }

  private schedule(delay: number, onFailure: (error: unknown) => void) {
    clearTimeout(this.timer);
    const refresh = () =>
      this.refreshCopilotTokenNow().catch(error => {
        // Without a state the user has signed out meanwhile.
        if (this.state) onFailure(error);
      });
    this.timer = setTimeout(refresh, delay);
  }

  private async renew(): Promise<CopilotTokenState> {
    const githubToken = this.deps.getGithubToken();
    if (!githubToken) throw new AccountRefusedError('No GitHub token available for Copilot token refresh', 401);
    console.log('[CopilotTokenManager] refreshing Copilot API token...');
    const { token, baseUrl, expiresAt } = await this.deps.getCopilotToken(githubToken);
    if (this.deps.getGithubToken() !== githubToken) {
      // The user has signed out meanwhile, or signed in anew, which brought a token of its own.
      if (!this.state) throw new Error('Token refresh completed but state was cleared');
      return this.state;
    }
    const seconds = Math.max(0, Math.floor((expiresAt - Date.now()) / 1000));
    console.log(`[CopilotTokenManager] token refreshed, expires in ${seconds}s`);
    const state = { copilotToken: token, baseUrl, expiresAt };
    this.setCopilotTokenState(state);
    for (const listener of this.listeners) {
      try {
        listener(state);
      } catch (error) {
        console.warn('[CopilotTokenManager] onTokenRefresh callback error:', error);
      }
    }
    return state;
  }
}
