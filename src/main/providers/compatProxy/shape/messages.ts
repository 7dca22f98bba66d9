/*
 * Rewrites system messages in place for providers with stricter rules about them. The roles have
 * to be remapped before the merge, which looks only for "system" and would leave developer
 * messages where they are.
 */
import { isRecord } from '@shared/json';
import { ProviderName } from '@shared/providers';
import { type Fields, toArray } from '../convert/fields';

/** MiniMax doesn't know the role "developer". */
export function remapMessageRolesForMiniMax(request: Fields, provider: string | undefined): void {
  if (provider !== ProviderName.Minimax) return;
  for (const message of toArray(request.messages)) {
    if (isRecord(message) && message.role === 'developer') message.role = 'system';
  }
}

/** Some providers refuse more than one system message. */
export function mergeSystemMessagesForProvider(request: Fields): void {
  const messages = toArray(request.messages);
  const isSystem = (message: unknown) => isRecord(message) && message.role === 'system';
  const texts = messages.flatMap(message =>
    isRecord(message) && isSystem(message) && typeof message.content === 'string' && message.content
      ? [message.content]
      : [],
  );
  // With fewer than two texts the request stays untouched, so a lone system message keeps its
  // place in the conversation.
  if (texts.length < 2) return;
  request.messages = [{ role: 'system', content: texts.join('\n') }, ...messages.filter(message => !isSystem(message))];
}
