import fs from 'node:fs';
import path from 'node:path';
import { SqliteStore } from '@main/storage/sqliteStore';

/** Writes files below a directory. Names end with a slash for empty directories. */
export function writeFiles(root: string, files: Record<string, string>): void {
  for (const [name, text] of Object.entries(files)) {
    fs.mkdirSync(path.join(root, name.endsWith('/') ? name : path.dirname(name)), { recursive: true });
    if (!name.endsWith('/')) fs.writeFileSync(path.join(root, name), text);
  }
}

/** Returns the content of all files below a directory, by name. */
export function readFiles(root: string): Record<string, string> {
  const names = fs.readdirSync(root, { recursive: true, encoding: 'utf8' }).sort();
  const files = names.filter(name => fs.lstatSync(path.join(root, name)).isFile());
  return Object.fromEntries(files.map(name => [name, fs.readFileSync(path.join(root, name), 'latin1')]));
}

/** Returns the names of the files below a directory that contain one of the texts. */
export function findFilesWith(root: string, texts: readonly string[]): string[] {
  const entries = fs.readdirSync(root, { recursive: true, withFileTypes: true }).filter(entry => entry.isFile());
  const files = entries.map(({ parentPath, name }) => path.join(parentPath, name));
  try {
    const found = files.filter(file => {
      const content = fs.readFileSync(file);
      return texts.some(text => content.includes(text));
    });
    return found.map(file => path.relative(root, file));
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
    // A running program has renamed the file meanwhile, so its content is elsewhere now.
    return findFilesWith(root, texts);
  }
}

/** A user data directory of a program that has ended. */
export async function createUserData(root: string, owner: string): Promise<void> {
  fs.mkdirSync(root, { recursive: true });
  const store = await SqliteStore.create(root);
  store.set('app_config', { language: 'en', owner });
  store.close();
  writeFiles(root, {
    'SKILLs/mine/SKILL.md': `Skill of ${owner}`,
    [`only of ${owner}.txt`]: owner,
    'openclaw/state/openclaw.json': `{"owner":"${owner}"}`,
    'openclaw/state/workspace-main/说明.md': `备注 ${owner}`,
    'openclaw/state/workspace-main/状态.md': owner,
    'openclaw/state/agents/main/sessions/a.jsonl': `{"owner":"${owner}"}\n`,
    // Belongs to the machine.
    'openclaw/state/gateway-token': `token of ${owner}`,
    'openclaw/logs/today.log': `log of ${owner}`,
    'codex/auth.json': `sign-in of ${owner}`,
    'logs/main.log': `log of ${owner}`,
    'shell/address.json': '{}',
  });
}
