import { AccountRefusedError } from '../../types';
import type { CopilotTokenManager } from './copilotTokenManager';
import type { GithubCopilotAuth } from './githubCopilotAuth';
import type { GithubTokenStore } from './githubTokenStore';

export interface CopilotAccountDeps {
  auth: GithubCopilotAuth;
  githubTokens: GithubTokenStore;
  tokens: CopilotTokenManager;
}

/** Signs the user in to GitHub Copilot and out again. */
export class CopilotAccount {
  private signingIn?: AbortController;

  constructor(private readonly deps: CopilotAccountDeps) {}

  /** Waits until the user has entered the code. A second sign-in cancels the first. */
  async signIn(deviceCode: string, interval: number, expiresIn: number) {
    this.cancel();
    const signingIn = new AbortController();
    this.signingIn = signingIn;
    try {
      return await this.runSignIn(deviceCode, interval, expiresIn, signingIn.signal);
    } catch (error) {
      throw signingIn.signal.aborted ? new Error('Polling cancelled') : error;
    }
  }

  cancel() {
    this.signingIn?.abort();
  }

  signOut() {
    this.cancel();
    this.deps.githubTokens.clear();
    this.deps.tokens.clearCopilotTokenState();
  }

  /** The name is missing while GitHub can't be asked. */
  async getStatus(): Promise<{ loggedIn: boolean; githubUser?: string }> {
    const githubToken = this.deps.githubTokens.get();
    if (!githubToken) return { loggedIn: false };
    try {
      return { loggedIn: true, githubUser: await this.deps.auth.getGitHubUser(githubToken) };
    } catch (error) {
      return { loggedIn: !(error instanceof AccountRefusedError) };
    }
  }

  private async runSignIn(deviceCode: string, interval: number, expiresIn: number, signal: AbortSignal) {
    const { auth, githubTokens, tokens } = this.deps;
    const githubToken = await auth.pollForAccessToken(deviceCode, interval, expiresIn, signal);
    const githubUser = await auth.getGitHubUser(githubToken, signal);
    const { token, baseUrl, expiresAt } = await auth.getCopilotToken(githubToken, signal);
    signal.throwIfAborted();
    githubTokens.save(githubToken);
    tokens.setCopilotTokenState({ copilotToken: token, baseUrl, expiresAt });
    return { token, githubUser, baseUrl };
  }
}
