import fs from 'node:fs';
import path from 'node:path';

export const WEB_SEARCH_SKILL_ID = 'web-search';
export const SERVER_ENTRY = 'dist/server/index.js';

/** Without them the server's packages are not installed. */
const PACKAGE_MARK = 'node_modules/iconv-lite/encodings/index.js';
/** What current scripts contain. Both lists are checked when the skill is copied, the first when its server starts. */
const SCRIPT_MARKS: Record<string, { runs: string[]; isCurrent?: string[] }> = {
  'scripts/start-server.sh': { runs: ['WEB_SEARCH_FORCE_REPAIR', 'detect_healthy_bridge_server'] },
  'scripts/search.sh': {
    runs: ['ACTIVE_SERVER_URL', 'try_switch_to_local_server'],
    isCurrent: ['build_search_payload', '@query_file'],
  },
};
const SERVER_MARKS = ['decodeJsonRequestBody', "TextDecoder('gb18030'"];
/** An old build guessed encodings in a way that broke searches. */
const LEGACY_MARKS = ['scoreDecodedJsonText', 'Request body decoded using gb18030 (score'];

/** A file that can't be read contains nothing. */
function read(skillPath: string, file: string): string {
  try {
    return fs.readFileSync(path.join(skillPath, file), 'utf8');
  } catch {
    return '';
  }
}

const containsAll = (text: string, marks: readonly string[]) => marks.every(mark => text.includes(mark));

/** Whether the installed skill is a build that is known not to work. */
export function isWebSearchSkillBroken(skillPath: string): boolean {
  const scriptsAreCurrent = Object.entries(SCRIPT_MARKS).every(([file, { runs, isCurrent = [] }]) =>
    containsAll(read(skillPath, file), [...runs, ...isCurrent]),
  );
  const server = read(skillPath, SERVER_ENTRY);
  const isCurrent = scriptsAreCurrent && containsAll(server, SERVER_MARKS) && !containsAll(server, LEGACY_MARKS);
  return !isCurrent || !fs.existsSync(path.join(skillPath, PACKAGE_MARK));
}

/** Whether the skill's server can be started as it is. */
export function isWebSearchRuntimeHealthy(skillPath: string): boolean {
  return (
    fs.existsSync(path.join(skillPath, PACKAGE_MARK)) &&
    Object.entries(SCRIPT_MARKS).every(([file, { runs }]) => containsAll(read(skillPath, file), runs)) &&
    !isWebSearchDistOutdated(skillPath)
  );
}

/** Whether the server has to be built again. */
export function isWebSearchDistOutdated(skillPath: string): boolean {
  const entry = fs.statSync(path.join(skillPath, SERVER_ENTRY), { throwIfNoEntry: false });
  const server = read(skillPath, SERVER_ENTRY);
  if (!entry || !server || containsAll(server, LEGACY_MARKS)) return true;
  const sources = path.join(skillPath, 'server');
  if (!fs.existsSync(sources)) return false;
  try {
    return fs
      .readdirSync(sources, { recursive: true, withFileTypes: true })
      .filter(file => file.isFile() && file.name.endsWith('.ts'))
      .some(file => fs.statSync(path.join(file.parentPath, file.name)).mtimeMs > entry.mtimeMs);
  } catch {
    return true;
  }
}
