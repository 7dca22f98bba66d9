import { setTimeout as sleep } from 'node:timers/promises';
import { createApprovals } from './approvals';
import { AgentBrowser } from './browser/AgentBrowser';
import { LiveConfig } from './config/liveConfig';
import { writeModelCatalog } from './config/modelCatalog';
import { takeEnvironment } from './environment';
import { log } from './log';
import { Dreaming } from './memory/dreaming/Dreaming';
import { gatewayMethods } from './methods';
import { finishRenewals, openSignIns } from './models/signIn';
import { StopCause } from './run/Run';
import { Runs } from './run/Runs';
import { Heartbeats } from './schedule/Heartbeats';
import { Clients } from './server/clients';
import { openServer } from './server/server';
import type { Services } from './services';
import { Sessions } from './sessions/sessions';
import { startSweeping } from './sessions/sweep';
import { watchDisk } from './watchDisk';

/** The supervisor kills the gateway after 1.2 s, and there is more to do after the runs have ended. */
const LONGEST_FAREWELL_MS = 700;
const PARENT_CHECK_MS = 1_000;
/** The parent passes its own id. `ppid` would be wrong if the parent has already ended. */
const parent = Number(process.env.OPENCLAW_PARENT_PID) || process.ppid;

export async function startGateway(port: number): Promise<void> {
  // Log Node's warnings in our own format.
  process.removeAllListeners('warning').on('warning', ({ message }) => log('node', message));
  // Once the parent is gone, writing fails. That must not interrupt the shut-down.
  for (const output of [process.stdout, process.stderr]) output.on('error', () => {});
  const { home, stateDir, configPath, token, codexHome, variables } = takeEnvironment();
  openSignIns({ stateDir, codexHome });
  const browser = new AgentBrowser(home);
  const config = new LiveConfig(configPath, variables, stateDir, taken => {
    writeModelCatalog(stateDir, taken);
    browser.follow(taken.browser);
  });
  const sessions = new Sessions(stateDir);
  sessions.endInterruptedRuns();

  const clients = new Clients();
  const raise: Services['raise'] = (event, payload) => clients.raise(event, payload);
  const approvals = createApprovals({ home, raise });
  const mcpServers = config.current.mcp?.servers;
  const toolbox = onceOnly(async () =>
    (await import('./tools')).createToolbox({ home, approvals, browser, mcpServers }),
  );
  const scheduler = onceOnly(async () => new (await import('./schedule/Scheduler')).Scheduler(services, runs));
  const services: Services = { stateDir, config, sessions, raise, approvals, toolbox, scheduler };
  const runs: Runs = new Runs(services);

  const dreaming = new Dreaming(services, runs);
  const heartbeats = new Heartbeats(services, runs);
  const stopSweeping = startSweeping(services, runs);

  const closeServer = await openServer({
    port,
    token,
    clients,
    methods: gatewayMethods(services, runs, dreaming),
    browser,
  });
  log('gateway', `listening on 127.0.0.1:${port}`);
  config.report();
  const unwatchConfig = config.watch();

  let stopping = false;
  const stop = async (reason: string) => {
    if (stopping) return;
    stopping = true;
    log('gateway', `stopping: ${reason}`);
    (await scheduler()).dispose();
    const ends = [runs.stopAll(StopCause.Shutdown), finishRenewals()];
    await Promise.race([Promise.all(ends), sleep(LONGEST_FAREWELL_MS)]);
    dreaming.dispose();
    heartbeats.dispose();
    stopSweeping();
    (await toolbox()).dispose();
    unwatchConfig();
    sessions.dispose();
    closeServer();
    // Gives the sockets time to send their last frames.
    await sleep(50);
    process.exit(0);
  };
  process.on('SIGTERM', () => stop('SIGTERM'));
  process.on('SIGINT', () => stop('SIGINT'));
  watchParent(() => stop('the parent process is gone'));
  watchDisk(stateDir, () => {
    log('gateway', 'ending: the file system has not answered for a minute, and no file can be read or written');
    // A normal exit would wait for the threads that hang.
    process.kill(process.pid, 'SIGKILL');
  });
  await toolbox();
  await scheduler();
  // Load this early, so that the first prompt doesn't have to wait for it.
  void import('./run/executeRun');
}

function onceOnly<Result>(make: () => Result): () => Result {
  let made: { result: Result } | undefined;
  return () => {
    made ??= { result: make() };
    return made.result;
  };
}

function watchParent(gone: () => void): void {
  setInterval(() => {
    if (process.ppid !== parent || !isAlive(parent)) gone();
  }, PARENT_CHECK_MS);
}

/** On Windows the parent's id stays the same after it has ended. */
function isAlive(pid: number): boolean {
  try {
    return process.kill(pid, 0);
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM';
  }
}
