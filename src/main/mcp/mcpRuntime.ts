import { randomUUID } from 'node:crypto';
import { describeCommand } from '@shared/cowork/commandDanger';
import { ASK_USER_QUESTION_TOOL_NAME, SESSION_AGNOSTIC_PERMISSION_SESSION_ID } from '@shared/cowork/constants';
import type { CoworkPermissionRequest } from '@shared/cowork/records';
import { McpBridgeServer } from './bridge/mcpBridgeServer';
import type { AskUserAnswer, AskUserRequest, MediaGenerationHandler } from './types';

export interface McpRuntimeDeps {
  /** Shows a question until it is answered or dismissed. */
  permissions: { ask(sessionId: string, request: CoworkPermissionRequest): void; dismiss(requestId: string): void };
  /** Returns the session of a runtime key, or null for conversations held elsewhere. */
  resolveDesktopSessionId(sessionKey: string): string | null;
  onAskUserRequested?(sessionId: string, request: { requestId: string; toolName: string }): void;
  onAskUserDismissed?(requestId: string): void;
}

/** Takes the agent's questions to the user, and its requests for media. */
export class McpRuntime {
  /** New in every run, so that processes from an earlier run can't ask questions. */
  private readonly secret = randomUUID();
  private server: McpBridgeServer | null = null;
  private starting: Promise<void> | null = null;
  private mediaGenerationHandler: MediaGenerationHandler | null = null;

  constructor(private readonly deps: McpRuntimeDeps) {}

  getBridgeSecret(): string {
    return this.secret;
  }

  getAskUserCallbackUrl(): string | null {
    return this.server?.askUserCallbackUrl ?? null;
  }

  /** Null until media can be generated, so that the agent is not offered tools that always fail. */
  getMediaCallbackUrl(): string | null {
    return (this.mediaGenerationHandler && this.server?.mediaCallbackUrl) ?? null;
  }

  /** Starts the server unless it is running. */
  async startAskUserServer(): Promise<void> {
    if (this.server?.port) return;
    this.starting ??= this.listen().finally(() => {
      this.starting = null;
    });
    await this.starting;
  }

  async dispose(): Promise<void> {
    await this.server?.stop();
  }

  /** Asks a question on behalf of the main process. Returns null if the server is not running. */
  async askUserInternal(questions: unknown[], timeoutMs?: number, options?: { sessionKey?: string }) {
    return this.server?.askUserInternal(questions, timeoutMs, options) ?? null;
  }

  resolveAskUser(requestId: string, answer: AskUserAnswer): void {
    this.server?.resolveAskUser(requestId, answer);
  }

  setMediaGenerationHandler(handler: MediaGenerationHandler): void {
    this.mediaGenerationHandler = handler;
  }

  private async listen(): Promise<void> {
    this.server ??= new McpBridgeServer(this.secret);
    console.log('[AskUser] starting HTTP callback server...');
    await this.server.start();
    this.server.onAskUser(request => this.showQuestion(request));
    this.server.onAskUserDismiss(requestId => this.withdrawQuestion(requestId));
    this.server.onMediaGeneration(async request => {
      if (this.mediaGenerationHandler) return this.mediaGenerationHandler(request);
      return { content: [{ type: 'text', text: 'Media generation service is not ready yet.' }], isError: true };
    });
  }

  private showQuestion({ requestId, sessionKey, questions, command }: AskUserRequest): void {
    const sessionId = sessionKey
      ? this.deps.resolveDesktopSessionId(sessionKey)
      : SESSION_AGNOSTIC_PERMISSION_SESSION_ID;
    if (!sessionId) {
      console.warn('[AskUser] denied request for non-desktop or unknown session:', sessionKey);
      this.resolveAskUser(requestId, { behavior: 'deny' });
      return;
    }
    const toolName = ASK_USER_QUESTION_TOOL_NAME;
    const toolInput = { questions, ...(sessionKey && { sessionKey }), ...(command && describeCommand(command)) };
    this.deps.permissions.ask(sessionId, { requestId, toolName, toolInput });
    this.deps.onAskUserRequested?.(sessionId, { requestId, toolName });
  }

  private withdrawQuestion(requestId: string): void {
    this.deps.permissions.dismiss(requestId);
    this.deps.onAskUserDismissed?.(requestId);
  }
}
