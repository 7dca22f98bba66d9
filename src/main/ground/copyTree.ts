import fs from 'node:fs';
import path from 'node:path';

interface CopyOptions {
  dereference?: boolean;
  force?: boolean;
}

/** Copies files, links and directories one by one. Node's own recursive copy fails with non-ASCII names on Windows. */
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
  // Also removes a broken link, which `existsSync` doesn't see.
  fs.rmSync(destination, { force: true });
  fs.symlinkSync(fs.readlinkSync(source), destination);
}
