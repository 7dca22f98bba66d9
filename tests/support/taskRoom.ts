import fs from 'node:fs';
import path from 'node:path';
import { atomicWriteFile } from '@main/ground/files';
import type { CoworkMessage, CoworkSession, CoworkStartRequest } from '@shared/cowork/records';
import { commandUntilDone } from './commandUntilDone';
import { listGatewayPids } from './gatewayProcesses';
import { type ScriptedModel, startScriptedModel } from './scriptedModel';
import { until } from './until';
import { startWorkbench, type Workbench, type WorkbenchOptions } from './workbench';

/** The program with a scripted model behind it, and a folder to work in. Speaks as the window does. */
export class TaskRoom {
  private constructor(
    readonly workbench: Workbench,
    readonly model: ScriptedModel,
    readonly folder: string,
  ) {}

  static async open(options?: WorkbenchOptions): Promise<TaskRoom> {
    const model = await startScriptedModel();
    const workbench = await startWorkbench(options);
    const folder = path.join(path.dirname(workbench.userData), 'project');
    fs.mkdirSync(folder);
    const room = new TaskRoom(workbench, model, folder);
    await room.connectModel(model.url);
    await room.engineRuns();
    return room;
  }

  async close(): Promise<void> {
    await this.workbench.stop();
    await this.model.stop();
  }

  get stateDir(): string {
    return path.join(this.workbench.userData, 'openclaw/state');
  }

  get gatewayPids(): number[] {
    return listGatewayPids(this.stateDir);
  }

  /** A pause in a command, until the test has done what is meant to come in between. */
  commandUntilDone() {
    return commandUntilDone(path.dirname(this.folder));
  }

  /** From now on, the agent may run no command without the user. */
  askBeforeCommands(agentId = 'main'): void {
    const file = path.join(path.dirname(this.stateDir), '.openclaw/exec-approvals.json');
    const approvals = JSON.parse(fs.readFileSync(file, 'utf8'));
    approvals.agents[agentId] = { security: 'full', ask: 'always' };
    // In one step: the program takes a file that is half written for a broken one, and writes its own.
    atomicWriteFile(file, JSON.stringify(approvals));
  }

  /** Writes the settings as the window does. */
  async connectModel(baseUrl: string, language: 'en' | 'zh' = 'en'): Promise<void> {
    const provider = {
      enabled: true,
      apiKey: 'sk-for-tests',
      baseUrl,
      apiFormat: 'openai',
      models: [{ id: 'model', name: 'Model', supportsThinking: true }],
    };
    const config = {
      language,
      model: { defaultModel: 'model', defaultModelProvider: 'custom_0' },
      providers: { custom_0: provider },
    };
    await this.workbench.page.evaluate(value => window.desktopBridge.store.set('app_config', value), config);
  }

  engineRuns(): Promise<unknown> {
    return this.workbench.engineRuns();
  }

  /** Starts a session and gives its id. */
  async start(prompt: string, options: Partial<CoworkStartRequest> = {}): Promise<string> {
    const request = { prompt, cwd: this.folder, ...options };
    const answer = await this.workbench.page.evaluate(
      value => window.desktopBridge.cowork.startSession(value),
      request,
    );
    if (!answer.success) throw new Error(answer.error);
    return answer.session.id;
  }

  async say(sessionId: string, prompt: string): Promise<void> {
    const answer = await this.workbench.page.evaluate(value => window.desktopBridge.cowork.continueSession(value), {
      sessionId,
      prompt,
    });
    if (!answer.success) throw new Error(answer.error);
  }

  async stop(sessionId: string): Promise<void> {
    await this.workbench.page.evaluate(id => window.desktopBridge.cowork.stopSession(id), sessionId);
  }

  async session(sessionId: string): Promise<CoworkSession> {
    const answer = await this.workbench.page.evaluate(id => window.desktopBridge.cowork.getSession(id), sessionId);
    if (!answer.success) throw new Error(answer.error);
    if (!answer.session) throw new Error(`There is no session ${sessionId}.`);
    return answer.session;
  }

  /** The session once nothing runs in it any more. */
  ended(sessionId: string, patience?: number): Promise<CoworkSession> {
    const look = async () => {
      const session = await this.session(sessionId);
      return session.status !== 'running' && session;
    };
    return until(look, `the end of session ${sessionId}`, patience);
  }

  /** The first stored message that is meant, as soon as it is there. */
  message(sessionId: string, isMeant: (message: CoworkMessage) => boolean, what = 'a message'): Promise<CoworkMessage> {
    return until(async () => (await this.session(sessionId)).messages.find(isMeant), what);
  }
}
