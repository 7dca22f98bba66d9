/** For logs: how a prompt is built, without a word of it. */
export function summarizePromptShape(prompt: string): string {
  const lines = prompt ? prompt.split('\n') : [];
  const blankLines = lines.filter(line => line.trim() === '').length;
  const orderedListLines = lines.filter(line => /^\s*\d+\.\s/.test(line)).length;
  return `chars=${prompt.length}, lines=${lines.length}, blankLines=${blankLines}, orderedListLines=${orderedListLines}`;
}
