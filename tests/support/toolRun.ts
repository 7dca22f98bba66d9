/*
 * Builds the runtime's toolbox over a temporary directory and lets a test call its tools by name.
 * Approvals, browser and toolbox share one home, and what they raise or report gathers in arrays
 * that the test reads. Each call gets a context made from defaults, the two abort signals and the
 * test's own overrides. `end` has to be called to dispose of the toolbox and delete the directory.
 */
import { mkdir, mkdtemp, realpath, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Approvals, createApprovals } from '@runtime/approvals';
import { AgentBrowser } from '@runtime/browser/AgentBrowser';
import type { Helpers } from '@runtime/helpers/Helpers';
import { createToolbox, type Toolbox, type ToolRun } from '@runtime/tools';
import type { Tool, ToolContext, ToolResult } from '@runtime/tools/types';
import type { McpServerConfig } from '@shared/runtime/config';

export interface ToolRunInTest {
  /** The run's directory; fresh and real. */
  cwd: string;
  /** `OPENCLAW_HOME`. */
  home: string;
  toolbox: Toolbox;
  approvals: Approvals;
  /** Events raised so far. */
  events: Array<{ event: string; payload: any }>;
  /** What the tools reported while they ran. */
  browser: AgentBrowser;
  /**
   * Texts in the order reported, from all calls of this run together.
   */
  updates: string[];
  /**
   * Its signal goes to each call as `stopped`. An aborted controller can't be reset, so later
   * calls start out stopped too.
   */
  stop: AbortController;
  steer: AbortController;
  tools: Tool[];
  call(name: string, input: object, context?: Partial<ToolContext>): Promise<ToolResult & { text: string }>;
  end(): Promise<void>;
}

/** The runtime's own tools over a fresh directory, without a gateway around them. */
export async function startToolRun(
  run: Partial<ToolRun> = {},
  mcpServers: Record<string, McpServerConfig> = {},
): Promise<ToolRunInTest> {
  // The system's temporary folder can be a symbolic link; resolving it keeps `cwd` equal to the
  // real paths that tools may report.
  const root = await realpath(await mkdtemp(join(tmpdir(), 'tools-')));
  const events: ToolRunInTest['events'] = [];
  const home = join(root, 'home');
  const approvals = createApprovals({ home, raise: (event, payload) => void events.push({ event, payload }) });
  const browser = new AgentBrowser(home);
  const toolbox = createToolbox({ home, approvals, browser, mcpServers });
  const context = { sessionKey: 'agent:main:test', agentId: 'main' };
  const tools = await toolbox.toolsFor({
    ...context,
    config: {},
    execSecurity: () => undefined,
    helpingAgents: [],
    ...run,
  });
  const updates: string[] = [];
  const [stop, steer] = [new AbortController(), new AbortController()];
  const cwd = join(root, 'work');
  await mkdir(cwd);

  return {
    cwd,
    home,
    toolbox,
    approvals,
    browser,
    events,
    updates,
    stop,
    steer,
    tools,
    // `extra` wins over the defaults. A session given in `run` reaches only `toolsFor`: calls
    // still carry `agent:main:test` unless `extra` says otherwise.
    async call(name, input, extra) {
      const tool = tools.find(candidate => candidate.name === name);
      if (!tool) throw new Error(`no tool ${name}`);
      const result = await tool.run(input, {
        ...context,
        taskKey: context.sessionKey,
        runId: 'run',
        toolCallId: 'call',
        cwd,
        stopped: stop.signal,
        steered: steer.signal,
        helpers: {} as Helpers,
        readOnly: false,
        seesImages: true,
        update: text => void updates.push(text),
        ...extra,
      });
      // A block that isn't text leaves an empty line: text `a`, an image and text `b` become `a`,
      // an empty line, `b`.
      return { ...result, text: result.content.map(block => (block.type === 'text' ? block.text : '')).join('\n') };
    },
    async end() {
      // The toolbox lets go before its directory disappears.
      toolbox.dispose();
      await rm(root, { recursive: true, force: true });
    },
  };
}
