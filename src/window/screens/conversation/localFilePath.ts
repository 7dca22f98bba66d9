import { safeDecode } from '@shared/url';
import { createDirectoryResolver, type LocalPathResolver } from '@window/widgets/text';

/** Finds the files that answers link to. Where an address says nothing, the text of its link may. */
export function createAnswerResolver(workingDirectory: string): LocalPathResolver {
  const resolve = createDirectoryResolver(workingDirectory);
  const read = (reference: string) => parseRootRelativePath(reference) ?? (resolve(reference, '') || undefined);
  return (address, text) => read(address) ?? read(text);
}

/** Some tools write the root of a project and a path in it: "file:///project::src/a.ts". */
export function parseRootRelativePath(reference: string): string | undefined {
  const [, root = '', relative = ''] = /^file:\/\/(.*?)::(.*)$/is.exec(reference.trim()) ?? [];
  const [directory, path] = [root, relative].map(part => safeDecode(part.replace(/[?#].*$/s, '')).trim());
  const inside = path?.replace(/^[\\/]+/, '');
  return directory && inside ? `${directory.replace(/[\\/]+$/, '')}/${inside}` : undefined;
}
