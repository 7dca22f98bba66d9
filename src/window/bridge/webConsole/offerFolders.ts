import { readHomeFolders, writeHomeFolders } from '@window/services/homeFolders';

const FOLDERS_OFFERED = 8;

/**
 * Lets the user choose the folders that their tasks work in. The desktop window remembers them by itself, but the console
 * has another address after each start, where this browser knows nothing yet.
 */
export async function offerFolders(): Promise<void> {
  const answer = await fetch('/api/workspaces');
  const [uploads, ...folders]: string[] = (await answer.json()).roots;
  const { byAgent, recent } = readHomeFolders();
  const own = folders.filter(folder => !folder.startsWith(uploads!));
  writeHomeFolders({ byAgent, recent: [...new Set([...recent, ...own])].slice(0, FOLDERS_OFFERED) });
}
