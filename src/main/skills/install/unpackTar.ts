import fs from 'node:fs';
import { refuseLeadingOut, UnpackBudget } from '@main/ground/unpackZip';
import { extract } from 'tar';

/** Unpacks the files of a package. Leaves out links, because they could lead out of the folder. */
export async function unpackTar(file: string, folder: string): Promise<void> {
  const budget = new UnpackBudget();
  let refusal: unknown;
  fs.mkdirSync(folder, { recursive: true });
  await extract({
    file,
    cwd: folder,
    filter(name, entry) {
      if (refusal) return false;
      try {
        budget.countEntry();
        budget.countBytes(entry.size ?? 0);
        refuseLeadingOut(name);
      } catch (error) {
        refusal = error;
        return false;
      }
      return !('type' in entry) || /^(Old|Contiguous)?File$|^Directory$/.test(entry.type);
    },
  });
  if (refusal) throw refusal;
}
