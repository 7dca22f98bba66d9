import path from 'node:path';

interface ProgramFolders {
  packaged: boolean;
  app: string;
  resources: string;
}

/** Returns the folder of the git that comes with the program on Windows. */
export const shippedGitRoot = ({ packaged, app, resources }: ProgramFolders) =>
  path.join(packaged ? resources : path.join(app, 'resources'), 'mingit');

/** Returns the folders into which git is usually installed on Windows. */
export function listUsualGitRoots(env: NodeJS.ProcessEnv): string[] {
  const { join } = path.win32;
  return [
    join(env.ProgramFiles || 'C:\\Program Files', 'Git'),
    join(env['ProgramFiles(x86)'] || 'C:\\Program Files (x86)', 'Git'),
    join(env.LOCALAPPDATA ?? '', 'Programs', 'Git'),
    join(env.USERPROFILE ?? '', 'scoop', 'apps', 'git', 'current'),
    'C:\\Git',
  ];
}
