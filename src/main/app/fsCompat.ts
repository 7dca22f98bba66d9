import fs from 'node:fs';
import path from 'node:path';

interface CopyOptions {
  dereference?: boolean;
  force?: boolean;
}

/** Copies a file, a link or a whole tree entry by entry, because one-call copies stumble over non-ASCII names on Windows. */
export function cpRecursiveSync(source: string, destination: string, options: CopyOptions = {}) {
  const stat = options.dereference ? fs.statSync(source) : fs.lstatSync(source);
  if (stat.isDirectory()) {
    if (!fs.existsSync(destination)) fs.mkdirSync(destination, { recursive: true });
    for (const name of fs.readdirSync(source)) {
      cpRecursiveSync(path.join(source, name), path.join(destination, name), options);
    }
    return;
  }
  if (!stat.isFile() && !stat.isSymbolicLink()) return;
  if (fs.existsSync(destination) && !options.force) return;
  if (stat.isFile()) {
    fs.mkdirSync(path.dirname(destination), { recursive: true });
    fs.copyFileSync(source, destination);
    return;
  }
  // Also takes away a dangling link, which counts as absent above but would still be in the way.
  fs.rmSync(destination, { force: true });
  fs.symlinkSync(fs.readlinkSync(source), destination);
}
