/*
 * Reads directories, ports and service starts out of the agent's tool calls. A shell call gives a
 * context and candidates from its cd commands and its directory parameters; the context is later
 * needed to judge whether the call's result is a printed directory. Browser calls give services
 * through the same parser as prose. Tool evidence gets a confidence of 88 to 95, above the 80 to
 * 85 of text, so it wins when both name the same directory.
 */
import type { CoworkMessage } from '@shared/cowork/records';
import { hasText } from '@shared/cowork/text';
import { ShareDeploymentCandidateSource } from '@shared/sharing/candidateSources';
import { normalizeToolName } from '@window/services/cowork/turns/toolName';
import { cleanTerminalText } from '@window/services/terminalText';
import type { Artifact, ProjectDirectoryCandidate } from '../../artifact';
import { normalizeProjectDirectoryForDedup } from '../../paths';
import { collectProjectDirectoryCandidatesFromText } from './projectDirectories';
import { parseLocalServiceUrlsFromText } from './serviceUrls';

const { ToolCdCommand, ToolPwdResult, ToolWorkingDirectory, TextCdCommand, TextLabeledPath } =
  ShareDeploymentCandidateSource;

const COMMAND_KEYS = ['command', 'cmd', 'script'];
/**
 * The order matters: if several are set, the last one is the base for relative cd commands and
 * ranks first.
 */
const DIRECTORY_KEYS = ['cwd', 'workdir', 'workingDirectory', 'working_directory'];
const URL_KEYS = ['url', 'targetUrl', 'href'];
const BROWSER_URL_ACTIONS = ['open', 'navigate'];
/**
 * Limits how many characters of a command or an output the patterns have to search.
 */
const MAX_CONTEXT_LENGTH = 20_000;

/**
 * Tested against commands, not output. "vite build" is no start, since the tools in that group
 * must not be followed by build.
 */
const SERVICE_START = new RegExp(
  [
    String.raw`\b(?:npm|pnpm|yarn|bun)\s+(?:run\s+)?(?:dev|start|serve|preview)\b`,
    String.raw`\b(?:vite|next|nuxt|astro|remix|ng|parcel|webpack(?:-dev-server)?)\b(?!\s+build)`,
    String.raw`\b(?:http-server|live-server|json-server|nodemon|serve)\b`,
    String.raw`\b(?:http\.server|SimpleHTTPServer|flask\s+run|uvicorn|gunicorn|streamlit\s+run|runserver)\b`,
    String.raw`\bphp\s+(?:-S|artisan\s+serve)|\b(?:rails\s+s(?:erver)?|rackup|puma)\b`,
    String.raw`\b(?:go|cargo)\s+run\b|\b(?:gradlew?|mvnw?)\b.*\b(?:bootRun|spring-boot:run)\b|\bjava\s+-jar\b`,
  ].join('|'),
);

/**
 * The command must do nothing else: "cd web && pwd" doesn't match. A bare cd prints the directory
 * in the Windows command prompt; where it prints none, no line of the output fits.
 */
const PRINTS_DIRECTORY = /^\s*(?:pwd(?:\s+-[LP])?|cd|Get-Location|echo\s+"?(?:\$PWD|%cd%)"?)\s*;?\s*$/i;
const ABSOLUTE_DIRECTORY_LINE = /^(?:\/|[a-z]:[\\/])[^\n]*$/i;

/** What the commands of one call say about the directory and the ports of a service. */
export interface ShellToolContext {
  commands: string[];
  /**
   * Ports mentioned anywhere in the commands, even in an address that is only called.
   */
  ports: ReadonlySet<number>;
  /**
   * Ports set by an option or a PORT variable.
   */
  explicitPortBindings: ReadonlySet<number>;
  isServiceStart: boolean;
}

export const isShellTool = (toolName: unknown): boolean =>
  typeof toolName === 'string' && ['exec', 'bash', 'shell'].includes(normalizeToolName(toolName));

export const isBrowserTool = (toolName: unknown): boolean =>
  typeof toolName === 'string' && normalizeToolName(toolName).includes('browser');

const textsOf = (input: Record<string, unknown>, keys: readonly string[]): string[] =>
  keys.map(key => input[key]).filter(hasText);

export function getToolCommands(input: Record<string, unknown> = {}): string[] {
  const { commands } = input;
  // Takes a list as well as a single text; entries that aren't text are dropped.
  const listed = (Array.isArray(commands) ? commands : [commands]).filter(hasText).map(command => command.trim());
  return [...textsOf(input, COMMAND_KEYS), ...listed].map(command => command.slice(0, MAX_CONTEXT_LENGTH));
}

/**
 * The patterns accept five digits, so 70000 gets this far and is removed by the range.
 */
const toPorts = (matches: Iterable<RegExpMatchArray>): number[] =>
  [...matches].map(groups => Number(groups.slice(1).find(Boolean))).filter(port => port >= 1 && port <= 65_535);

export const collectPortsFromText = (text: string): Set<number> =>
  new Set([
    ...toPorts(text.matchAll(/\bhttps?:\/\/(?:localhost|127(?:\.\d{1,3}){3}|0\.0\.0\.0|\[::1\]):(\d{1,5})\b/gi)),
    ...toPorts(text.matchAll(/(?<!\d)(?:--port(?:=|\s+)|-p\s+|PORT\s*=\s*|:)(\d{2,5})(?!\d)/g)),
  ]);

/**
 * The option must begin a word. Case is ignored for --port and PORT but not for -p, so -P is not
 * read as a port. An address binds nothing.
 */
export const collectExplicitPortBindings = (text: string): Set<number> =>
  new Set([
    ...toPorts(text.matchAll(/(?<![^\s;&|])(?:--port(?:=|\s+)|PORT\s*=\s*)(\d{1,5})(?!\d)/gi)),
    ...toPorts(text.matchAll(/(?<![^\s;&|])-p(?:=|\s+)(\d{1,5})(?!\d)/g)),
  ]);

interface ToolDirectory {
  value: string;
  source: ShareDeploymentCandidateSource;
  confidence: number;
  reason: string;
  fallback?: string;
  messageId: string;
}

/** A directory as a shell has it. Those that only a shell could fill in are none. */
export function createToolDirectoryCandidate(directory: ToolDirectory): ProjectDirectoryCandidate | undefined {
  const { value, source, confidence, reason, fallback, messageId } = directory;
  const path = value.trim().replace(/^(["'])(.*)\1$/, '$2');
  // Rejects $(pwd), ${DIR} and %DIR%. A plain $HOME passes and stays unresolved.
  if (!path || /\$[({]|%[^%]+%/.test(path)) return undefined;
  // In backticks, so that its blanks belong to it.
  const found = collectProjectDirectoryCandidatesFromText(`project directory: \`${path}\``, fallback, messageId);
  // The path may itself contain something that reads like a cd command, so the entry is picked by
  // its source. That source and its 85 are then replaced by the caller's.
  const candidate = found.find(({ source }) => source === TextLabeledPath);
  return candidate && { ...candidate, source, confidence, reason, evidence: value };
}

/** One entry for each directory, in the order of the groups; only stronger evidence takes its place. */
export function mergeCandidates(
  ...groups: (readonly ProjectDirectoryCandidate[] | undefined)[]
): ProjectDirectoryCandidate[] {
  // A map keeps the place of a key when its value is replaced. Groups of /w/a at 85, /w/b at 92
  // and /w/a at 94 give /w/a at 94, then /w/b.
  const merged = new Map<string, ProjectDirectoryCandidate>();
  for (const candidate of groups.flatMap(group => group ?? [])) {
    const key = normalizeProjectDirectoryForDedup(candidate.directory);
    const known = merged.get(key);
    if (key && (!known || candidate.confidence > known.confidence)) merged.set(key, candidate);
  }
  return [...merged.values()];
}

/** The directories that a shell call has used, the last one first. */
export function getShellDirectoryEvidence(
  { id: messageId, metadata }: CoworkMessage,
  sessionDirectory?: string,
): { candidates: ProjectDirectoryCandidate[]; context: ShellToolContext } {
  const input = metadata?.toolInput ?? {};
  const commands = getToolCommands(input);
  const directories = textsOf(input, DIRECTORY_KEYS);
  // A directory given with the call comes before the session's, as the commands start there. It
  // must be read before the list is reversed in place below.
  const fallback = directories.at(-1) ?? sessionDirectory;
  // Reversed, so the last cd gets 94, the one before it 93, and so on down to 90.
  const changed = commands
    .flatMap(command => collectProjectDirectoryCandidatesFromText(command, fallback, messageId))
    .filter(({ source }) => source === TextCdCommand)
    .reverse()
    .map((candidate, index) => ({
      ...candidate,
      source: ToolCdCommand,
      confidence: Math.max(90, 94 - index),
      reason: 'Matched the effective directory from a shell tool command.',
    }));
  // Starts at 92 and goes down by one for each further key, not below 88. Relative values start
  // from the session's directory.
  const given = directories.reverse().flatMap((value, index) => {
    const candidate = createToolDirectoryCandidate({
      ...{ value, source: ToolWorkingDirectory, confidence: Math.max(88, 92 - index), messageId },
      ...{ fallback: sessionDirectory, reason: 'Matched the working directory supplied to a shell tool.' },
    });
    return candidate ? [candidate] : [];
  });
  // Covers all commands of the call together, so a port in one and a start in another still belong
  // to each other.
  const context = {
    commands,
    ports: new Set(commands.flatMap(command => [...collectPortsFromText(command)])),
    explicitPortBindings: new Set(commands.flatMap(command => [...collectExplicitPortBindings(command)])),
    isServiceStart: commands.some(command => SERVICE_START.test(command)),
  };
  return { candidates: mergeCandidates(changed, given), context };
}

/** The directory that a call printed, if that was all it did. */
export function extractPwdResultCandidate(
  { id: messageId, content, metadata }: CoworkMessage,
  { commands }: ShellToolContext,
  sessionDirectory?: string,
): ProjectDirectoryCandidate | undefined {
  // With several commands it would be unclear which of them printed the line.
  if (metadata?.isError || commands.length !== 1 || !PRINTS_DIRECTORY.test(commands[0]!)) return undefined;
  const output = content || (hasText(metadata?.toolResult) ? metadata.toolResult : '');
  // Colour codes must go first, as one at the start of a line would hide the slash that marks an
  // absolute path. The first line that yields a candidate is taken.
  for (const line of cleanTerminalText(output.slice(0, MAX_CONTEXT_LENGTH)).split('\n')) {
    if (!ABSOLUTE_DIRECTORY_LINE.test(line.trim())) continue;
    const candidate = createToolDirectoryCandidate({
      ...{ value: line, source: ToolPwdResult, confidence: 95, messageId, fallback: sessionDirectory },
      reason: 'Matched an explicit working directory returned by a shell tool.',
    });
    if (candidate) return candidate;
  }
  return undefined;
}

/** The services that the agent has looked at in its browser. */
export function getBrowserLocalServiceArtifacts(message: CoworkMessage, sessionId: string): Artifact[] {
  const { toolName, toolInput: input = {} } = message.metadata ?? {};
  if (!isBrowserTool(toolName)) return [];
  const action = hasText(input.action) ? input.action.trim().toLowerCase() : '';
  // A call without an action is accepted. With one, only opening or navigating counts, so the
  // address in a click is ignored.
  if (action && !BROWSER_URL_ACTIONS.includes(action)) return [];
  return textsOf(input, URL_KEYS).flatMap(url => parseLocalServiceUrlsFromText(url, message.id, sessionId));
}
