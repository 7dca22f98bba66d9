import { join } from 'node:path';
import { errorText } from '@shared/errorText';
import {
  ASK_USER_PLUGIN_ID,
  type McpServerConfig,
  type McpServerFailure,
  MEDIA_GENERATION_PLUGIN_ID,
  type OpenClawConfig,
} from '@shared/runtime';
import type { Approvals } from '../approvals';
import type { AgentBrowser } from '../browser/AgentBrowser';
import { createBrowserTool } from '../browser/tool';
import { createHelperTools, type HelpingAgent } from '../helpers/tools';
import { log } from '../log';
import { startMcpServers } from '../mcp';
import type { MemoryOwner } from '../memory/files';
import { memorySearchTool } from '../memory/tool';
import type { Scheduler } from '../schedule/Scheduler';
import { Commands } from './commands/Commands';
import { createExecTool } from './commands/exec';
import { ProcessLedger } from './commands/ProcessLedger';
import { createProcessTool } from './commands/process';
import { createCronTool } from './cron';
import { createEditTool } from './files/edit';
import { createReadTool } from './files/read';
import { SeenFiles } from './files/seenFiles';
import { createWriteTool } from './files/write';
import { type ActiveGoal, createGoalTool } from './goal';
import { createLoopGuard, type LoopGuard } from './loopDetection';
import { failure } from './results';
import { globTool } from './search/glob';
import { grepTool } from './search/grep';
import { todoWriteTool } from './todoWrite';
import type { Tool } from './types';
import { createWebFetchTool } from './web/fetch';
import { createAskUserQuestionTool } from './workbench/askUserQuestion';
import { callbackOf } from './workbench/callback';
import { createMediaTools } from './workbench/media';

export type { Tool, ToolContent, ToolContext, ToolResult } from './types';

export interface ToolboxDeps {
  /** The path from `OPENCLAW_HOME`. The output of commands is stored there. */
  home: string;
  approvals: Approvals;
  browser: AgentBrowser;
  /** The servers from the configuration at the start of the gateway. */
  mcpServers?: Record<string, McpServerConfig>;
}

export interface ToolRun {
  sessionKey: string;
  agentId: string;
  /** The configuration at the start of the run, with placeholders filled in. */
  config: OpenClawConfig;
  /** Returns the session's current `execSecurity`. Called before every command. */
  execSecurity(): string | undefined;
  /** Absent without an active goal. */
  goal?: ActiveGoal;
  /** Absent if memory is switched off. */
  memory?: MemoryOwner;
  scheduler?: Scheduler;
  /** Whether nobody is there to answer questions. */
  unwatched?: boolean;
  /** The agents that can help, if there is a choice. Absent for helpers, who can't have helpers of their own. */
  helpingAgents?: readonly HelpingAgent[];
}

export interface Toolbox {
  /** Returns the tools of a run in a fixed order. The run enforces its other rules itself. */
  toolsFor(run: ToolRun): Promise<Tool[]>;
  /** Returns the servers whose tools are missing, once all have started or failed. */
  mcpFailures(): Promise<McpServerFailure[]>;
  /** Called when a helper has ended. Its running commands now belong to the session it worked for. */
  handOver(from: string, to: string): void;
  /** Called when a run has ended that nobody watched. */
  closeTabs(sessionKey: string): void;
  /** Called when a session is deleted. Ends its commands and forgets what it has read. */
  endSession(sessionKey: string): void;
  /** Stops all commands and servers at once. */
  dispose(): void;
}

const DEFAULT_IMAGE_MB = 5;

export function createToolbox({ home, approvals, browser, mcpServers = {} }: ToolboxDeps): Toolbox {
  const seen = new SeenFiles();
  const ledger = new ProcessLedger(join(home, 'commands'));
  const commands = new Commands(ledger);
  const mcp = startMcpServers(mcpServers, ledger);
  clearLeftovers(ledger, commands).catch(error => log('tools', `clearing leftovers failed: ${errorText(error)}`));

  return {
    async toolsFor({ config, execSecurity, goal, memory, scheduler, unwatched, helpingAgents }) {
      const ask = callbackOf(config, ASK_USER_PLUGIN_ID);
      const media = callbackOf(config, MEDIA_GENERATION_PLUGIN_ID);
      const { mediaMaxMb = DEFAULT_IMAGE_MB, sandbox } = config.agents?.defaults ?? {};
      const web = config.tools?.web?.fetch;
      const memorySearch = memory && memorySearchTool(memory, config.agents?.defaults?.memorySearch);
      const denied = new Set(config.tools?.deny);
      const guard = createLoopGuard(config.tools?.loopDetection);
      const tools = [
        createReadTool(seen, mediaMaxMb * 1024 * 1024),
        createWriteTool(seen),
        createEditTool(seen),
        globTool,
        grepTool,
        createExecTool(commands, { approvals, execSecurity, sandboxMode: sandbox?.mode }),
        createProcessTool(commands),
        ...(web?.enabled === false ? [] : [createWebFetchTool(web)]),
        ...(config.browser?.enabled === false ? [] : [createBrowserTool(browser)]),
        todoWriteTool,
        ...(memorySearch ? [memorySearch] : []),
        ...(scheduler ? [createCronTool(scheduler)] : []),
        ...(helpingAgents ? createHelperTools(helpingAgents) : []),
        ...(ask && !unwatched ? [createAskUserQuestionTool(ask)] : []),
        ...(goal ? [createGoalTool(goal)] : []),
        ...(media ? createMediaTools(media) : []),
        ...(await mcp.tools()),
      ];
      return tools.filter(tool => !denied.has(tool.name)).map(tool => guarded(tool, guard));
    },
    mcpFailures: () => mcp.failures(),
    handOver(from, to) {
      commands.handOver(from, to);
      browser.endSession(from);
    },
    closeTabs: sessionKey => browser.endSession(sessionKey),
    endSession(sessionKey) {
      commands.endSession(sessionKey);
      browser.endSession(sessionKey);
      seen.forget(sessionKey);
    },
    dispose() {
      commands.dispose();
      void browser.close();
      mcp.dispose();
    },
  };
}

async function clearLeftovers(ledger: ProcessLedger, commands: Commands): Promise<void> {
  const ended = await ledger.endLeftovers();
  if (ended) log('tools', `ended ${ended} processes that an earlier gateway left behind`);
  await commands.dropOldOutput();
}

/** Turns errors of a tool into results, so that they don't end the run. */
function guarded(tool: Tool, guard: LoopGuard): Tool {
  return {
    ...tool,
    async run(input, context) {
      const refusal = guard.refuse(tool.name, input);
      if (refusal) return refusal;
      const result = await tool
        .run(input, context)
        .catch(error => failure(context.stopped.aborted ? 'Stopped.' : `${tool.name} failed: ${errorText(error)}`));
      return guard.note(tool.name, input, result);
    },
  };
}
