import { splitPlanModeShellCommands, stripPlanModeNullRedirections } from './shellCommands';
import { readShellWords } from './shellWords';

const PLAN_MODE_SAFE_EXEC_COMMANDS: ReadonlySet<string> = new Set([
  'basename',
  'cat',
  'cmp',
  'cut',
  'df',
  'diff',
  'dirname',
  'du',
  'echo',
  'egrep',
  'fgrep',
  'file',
  'find',
  'grep',
  'head',
  'ls',
  'md5sum',
  'nl',
  'pwd',
  'readlink',
  'realpath',
  'sed',
  'sha256sum',
  'sort',
  'stat',
  'tail',
  'tr',
  'tree',
  'uname',
  'wc',
  'which',
  'whoami',
]);

const PLAN_MODE_SAFE_GIT_COMMANDS: ReadonlySet<string> = new Set([
  'blame',
  'cat-file',
  'describe',
  'diff',
  'grep',
  'log',
  'ls-files',
  'ls-tree',
  'merge-base',
  'rev-list',
  'rev-parse',
  'shortlog',
  'show',
  'status',
]);

const FIND_ACTION = '-(?:delete|exec|execdir|ok|okdir|fprint|fprint0|fprintf|fls)';
const ACTION_IN_TEXT = new RegExp(`(?:^|\\s)${FIND_ACTION}(?=\\s|$)`, 'i');

const without =
  (...patterns: RegExp[]) =>
  (options: string[]) =>
    !options.some(option => patterns.some(pattern => pattern.test(option)));

/**
 * Commands that are read-only unless certain options are given. Long options can be abbreviated (`--outp`), and single
 * letters combined (`-ro`).
 */
const CALL_CHECKS = new Map<string, (args: string[]) => boolean>([
  ['find', without(new RegExp(`^${FIND_ACTION}$`, 'i'))],
  ['file', without(/^-[^-]*C/, /^--com/)],
  ['sort', without(/^-[^-]*o/i, /^--o/i, /^--co/i, /^\/o(?::|$)/i)],
  // With -R, tree writes a file into each directory.
  ['tree', without(/^-[^-]*o/i, /^--o/i, /^-[^-]*R/)],
  ['sed', isPlanModeSafeSedCommand],
  ['git', isSafeGitCall],
]);

/** Whether all commands in the text are read-only. */
export function isPlanModeSafeExecCommand(command?: string): boolean {
  const segments = command ? splitPlanModeShellCommands(command) : undefined;
  return !!segments?.every(isPlanModeSafeShellSegment);
}

export function isPlanModeSafeShellSegment(segment: string): boolean {
  const text = stripPlanModeNullRedirections(segment);
  if (!text || ACTION_IN_TEXT.test(text)) return false;
  const name = text.split(/\s/, 1)[0]!;
  const check = CALL_CHECKS.get(name);
  if (!check) return PLAN_MODE_SAFE_EXEC_COMMANDS.has(name);
  const words = readShellWords(text);
  return !!words && check(words.slice(1));
}

interface GitCall {
  /** The values of `-C`, each relative to the one before. */
  directories: string[];
  subcommand: string;
  options: string[];
}

function readGitCall(args: string[]): GitCall {
  const directories: string[] = [];
  let start = 0;
  while (args[start] === '-C' || args[start] === '--no-pager') {
    if (args[start++] === '-C') directories.push(args[start++] ?? '');
  }
  const [subcommand = '', ...options] = args.slice(start);
  return { directories, subcommand, options };
}

function isSafeGitCall(args: string[]): boolean {
  const { subcommand, options } = readGitCall(args);
  return PLAN_MODE_SAFE_GIT_COMMANDS.has(subcommand) && startsOrWritesNothing(options);
}

/**
 * Only options without a value can precede "O": in `-STODO`, "TODO" is the value of `-S`. Submodules have their own
 * settings, which can name programs.
 */
const startsOrWritesNothing = without(
  /^-o$/i,
  /^--ou/i,
  /^--ext(?:-|$)/i,
  /^--textc/i,
  /^--op/i,
  /^--sub/i,
  /^--ignore-su/i,
  /^-[^-SGLefmABC]*O/,
);

/** The git calls of a command that is known to be safe. */
export function listGitCalls(command: string): GitCall[] {
  return (splitPlanModeShellCommands(command) ?? [])
    .map(segment => readShellWords(stripPlanModeNullRedirections(segment) ?? '') ?? [])
    .filter(([name]) => name === 'git')
    .map(([, ...args]) => readGitCall(args));
}

/** Options with which `git log` lists commits and shows no differences. */
const LISTING_OPTION =
  /^(?:-(?:\d+|n\d*|i)|--(?:oneline|graph|all|decorate|stat|shortstat|numstat|name-only|name-status|reverse|follow|first-parent|(?:no-)?merges|(?:author|grep|since|until|after|before|date|format|pretty|max-count)=.*)|[^-].*|--)$/s;

/** Whether a program that the repository names for differences would take part. */
export function showsConvertedDifferences({ subcommand, options }: GitCall): boolean {
  const shows =
    ['diff', 'show', 'blame'].includes(subcommand) ||
    (subcommand === 'status' && options.some(option => /^(?:-[^-]*v|--v)/.test(option))) ||
    (subcommand === 'log' && !options.every(option => LISTING_OPTION.test(option)));
  const isPlain = options.includes('--no-textconv') && (subcommand === 'blame' || options.includes('--no-ext-diff'));
  return shows && !isPlain;
}

const SED_ADDRESS = String.raw`(?:\d+(?:~\d+)?|\$|\/(?:[^\/\\\n]|\\[^\n])+\/I?)`;
const SED_RANGE = `${SED_ADDRESS}(?:\\s*,\\s*(?:\\+\\d+|${SED_ADDRESS}))?`;
const SED_PRINTS = new RegExp(`^(?:\\s*(?:${SED_RANGE}\\s*)?(?:!\\s*)?p\\s*(?:;|$))+$`);

/** Allows `sed` only to print lines by number or pattern. */
function isPlanModeSafeSedCommand(args: string[]): boolean {
  const scripts: string[] = [];
  const operands: string[] = [];
  for (let index = 0; index < args.length; index += 1) {
    const word = args[index]!;
    if (word === '-e') scripts.push(args[++index] ?? '');
    else if (!word.startsWith('-')) operands.push(word);
    else if (!/^(?:-[nErsu]+|--quiet|--silent|--regexp-extended)$/.test(word)) return false;
  }
  if (scripts.length === 0) scripts.push(operands.shift() ?? '');
  return scripts.every(script => SED_PRINTS.test(script));
}
