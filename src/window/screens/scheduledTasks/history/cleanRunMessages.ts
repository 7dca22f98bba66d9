import type { CoworkMessage } from '@shared/cowork/records';

/** Earlier runtimes wrote what a job is before its prompt: "[cron:<id> <name>] ". */
export const stripCronMetadataPrefix = (text: string) => text.replace(/^\s*\[cron:[^\]]*\]\s*/, '');

/** Shows each prompt once and as it was written. */
export function cleanRunMessages(messages: readonly CoworkMessage[]): CoworkMessage[] {
  let previous: string | undefined;
  return messages.flatMap(message => {
    if (message.type !== 'user') {
      previous = undefined;
      return [message];
    }
    const content = stripCronMetadataPrefix(message.content);
    const text = content.trim();
    if (text === previous) return [];
    previous = text;
    return [content === message.content ? message : { ...message, content }];
  });
}
