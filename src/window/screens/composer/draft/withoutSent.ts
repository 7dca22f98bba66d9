/** Returns what the user typed while the text was being sent, by removing the sent text's beginning and end. */
export function withoutSent(current: string, sent: string): string {
  const limit = Math.min(current.length, sent.length);
  let start = 0;
  while (start < limit && current[start] === sent[start]) start += 1;
  let end = 0;
  while (end < limit - start && current.at(-1 - end) === sent.at(-1 - end)) end += 1;
  return current.slice(start, current.length - end);
}
