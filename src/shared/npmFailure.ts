const PREFIX = /^npm (?:error|ERR!)\s*(?:(?:\d{3}|network|notarget)\b\s*)?/i;
const DETAILS = /^(?:code|errno|syscall|path|dest)\s|^A complete log of this run/;

/** Returns the line in which npm says what went wrong. It prints a lot around it. */
export function describeNpmFailure(errors: string): string {
  const lines = errors.split('\n').filter(line => PREFIX.test(line));
  const said = lines.map(line => line.replace(PREFIX, '').trim()).find(line => line && !DETAILS.test(line));
  return said ?? errors.trim();
}
