import fs from 'node:fs';
import path from 'node:path';
import { writeFileIfChanged } from './files';
import { runProgram } from './runProgram';

/** Where the program lies, and on which system. */
export interface NodeRuntimePlace {
  packaged: boolean;
  /** The program's own directory. A packaged program has the package manager in it. */
  app: string;
  userData: string;
  /** Runs JavaScript files like Node.js. */
  executable: string;
  platform: NodeJS.Platform;
}

export type CommandLookup = (command: string, env?: NodeJS.ProcessEnv) => Promise<string[]>;

interface StdioServer {
  name: string;
  command?: string;
  args?: string[];
  env?: Record<string, string>;
}

export interface StdioLaunch {
  command: string;
  args: string[];
  env?: Record<string, string>;
}

const LOOKUP_TIMEOUT_MS = 5_000;

/** Prevents console windows of helper programs. Loaded into servers that run without an installed Node.js. */
const HIDE_CONSOLE_SCRIPT = `// Generated. Hides the console windows of child processes.
const childProcess = require('node:child_process');
for (const name of ['spawn', 'execFile']) {
  const original = childProcess[name];
  childProcess[name] = function (command, ...rest) {
    const args = Array.isArray(rest[0]) || rest[0] == null ? rest.shift() : [];
    const options = typeof rest[0] === 'function' ? {} : rest.shift();
    return original.call(this, command, args ?? [], { ...options, windowsHide: true }, ...rest);
  };
}
`;

/** Finds Node.js and npm for what runs beside the program, also on systems without them. */
export class NodeRuntime {
  private systemNode?: Promise<string | null>;

  constructor(
    private readonly place: NodeRuntimePlace,
    private readonly lookUp: CommandLookup = lookUpCommand,
  ) {}

  /** Returns an installed Node.js that can be started, or null. */
  async findSpawnableSystemNodePath(env?: NodeJS.ProcessEnv): Promise<string | null> {
    return selectSpawnableNodeCandidate(await this.lookUp('node', env), this.place);
  }

  /** Like `findSpawnableSystemNodePath`, but only looks once. */
  findSystemNodePath(): Promise<string | null> {
    this.systemNode ??= this.findSpawnableSystemNodePath().then(found => {
      console.log(`[MCP:Resolve][INFO] system Node.js: ${found ?? 'not found'}`);
      return found;
    });
    return this.systemNode;
  }

  /** Returns the command that runs JavaScript files. */
  async resolveNodeRuntimeForSpawn(env?: NodeJS.ProcessEnv): Promise<string> {
    return (await this.findSpawnableSystemNodePath(env)) ?? this.place.executable;
  }

  /** Returns the command that runs npm or npx, and the arguments that come before its own. */
  resolveNodePackageCliCommand(name: 'npm' | 'npx'): { command: string; baseArgs: string[] } {
    const script = this.findShippedCli(name);
    if (script) {
      const baseArgs = this.place.platform === 'win32' ? this.withoutConsole([script]) : [script];
      return { command: this.place.executable, baseArgs };
    }
    return { command: this.place.platform === 'win32' ? `${name}.cmd` : name, baseArgs: [] };
  }

  /** The directory of the package manager that comes with the program. It may not exist. */
  get npmBinDir(): string {
    return path.join(this.place.app, 'node_modules', 'npm', 'bin');
  }

  /** Adapts a server's command to this system, so that it starts without a console window or an installed Node.js. */
  async resolveStdioCommand({ name, command = '', args = [], env = {} }: StdioServer): Promise<StdioLaunch> {
    const { platform, packaged, executable } = this.place;
    const launch = { command, args: [...args], ...(Object.keys(env).length > 0 && { env: { ...env } }) };
    const withOwnRuntime = (change: Partial<StdioLaunch>): StdioLaunch => ({
      ...launch,
      ...change,
      env: { ...env, CRUBELAI_ELECTRON_PATH: executable },
    });
    if (platform === 'win32') {
      const kind = nodeCommandKind(command);
      if (!kind) return launch;
      const node = await this.findSystemNodePath();
      if (node) return { ...launch, ...this.throughSystemNode(kind, node, args) };
      const script = kind === 'node' ? undefined : this.findShippedCli(kind);
      if (!packaged || (kind !== 'node' && !script)) return launch;
      log('WARN', `no system Node.js for "${name}". Its standard input may not work with the program's own`);
      return withOwnRuntime({
        command: executable,
        args: this.withoutConsole(script ? [script, ...args] : launch.args),
      });
    }
    if (platform === 'darwin' && packaged && path.isAbsolute(command) && isSameFile(command, executable)) {
      log('INFO', `"${name}" runs with the program's own runtime`);
      return withOwnRuntime({ command: executable });
    }
    return launch;
  }

  private throughSystemNode(kind: 'node' | 'npm' | 'npx', node: string, args: string[]): Partial<StdioLaunch> {
    if (kind === 'node') return { command: node };
    const besideNode = path.join(path.dirname(node), 'node_modules', 'npm', 'bin');
    const directory = this.place.packaged && fs.existsSync(this.npmBinDir) ? this.npmBinDir : besideNode;
    const script = path.join(directory, `${kind}-cli.js`);
    if (fs.existsSync(script)) return { command: node, args: [script, ...args] };
    const batch = path.join(path.dirname(node), `${kind}.cmd`);
    return fs.existsSync(batch) ? { command: batch } : {};
  }

  private findShippedCli(name: 'npm' | 'npx'): string | undefined {
    const script = path.join(this.npmBinDir, `${name}-cli.js`);
    return fs.existsSync(script) ? script : undefined;
  }

  private withoutConsole(args: string[]): string[] {
    const script = path.join(this.place.userData, 'mcp-bridge', 'bin', 'mcp-bridge-windows-hide-init.js');
    try {
      writeFileIfChanged(script, HIDE_CONSOLE_SCRIPT);
    } catch (error) {
      log('WARN', `Failed to create Windows hide init script: ${(error as Error).message}`);
      return args;
    }
    return args[0] === '--require' && args[1] === script ? args : ['--require', script, ...args];
  }
}

const log = (level: 'INFO' | 'WARN', text: string) =>
  (level === 'WARN' ? console.warn : console.log)(`[MCP:Resolve][${level}] ${text}`);

export function selectSpawnableNodeCandidate(
  candidates: string[],
  { platform, userData }: Pick<NodeRuntimePlace, 'platform' | 'userData'>,
): string | null {
  const usable = (candidate: string) => platform !== 'win32' || isSpawnableWindowsNode(candidate, userData);
  return candidates.map(candidate => candidate.trim()).find(candidate => candidate && usable(candidate)) ?? null;
}

/** Batch files need a shell, and our own replacement must not be taken for an installed Node.js. */
export function isSpawnableWindowsNode(candidate: string, userData: string): boolean {
  const file = path.win32.resolve(candidate.trim()).toLowerCase();
  const ownDirectory = path.win32.resolve(userData, 'cowork', 'bin').toLowerCase();
  return path.win32.basename(file) === 'node.exe' && !file.startsWith(`${ownDirectory}\\`);
}

function nodeCommandKind(command: string): 'node' | 'npm' | 'npx' | undefined {
  const name = command.trim().toLowerCase();
  const [kind] = /^(?:node|npx|npm)$|^node(?=\.exe$)|(?<=^|[\\/])(?:node|npx|npm)(?=\.cmd$)/.exec(name) ?? [];
  return kind as 'node' | undefined;
}

async function lookUpCommand(command: string, env?: NodeJS.ProcessEnv): Promise<string[]> {
  try {
    const program = process.platform === 'win32' ? 'where' : 'which';
    const { code, stdout } = await runProgram(program, [command], { env, timeoutMs: LOOKUP_TIMEOUT_MS });
    return code === 0 ? stdout.split('\n').flatMap(line => line.trim() || []) : [];
  } catch {
    return [];
  }
}

function isSameFile(a: string, b: string): boolean {
  const forms = (file: string) => {
    const resolved = path.resolve(file);
    try {
      return [resolved, fs.realpathSync(file)];
    } catch {
      return [resolved];
    }
  };
  return forms(a).some(form => forms(b).includes(form));
}
