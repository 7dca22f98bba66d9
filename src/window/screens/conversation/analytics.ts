/*
 * Builds the analytics events for actions on a single message and on the whole conversation. A
 * message event is derived from the message passed in, with its metadata checked value by value; a
 * conversation event reads the current session from the store at the time of the call. Both put
 * numbers into buckets and hand one flat object to reportAnalytics.
 */
import type { CoworkMessage } from '@shared/cowork/records';
import { isRecord } from '@shared/json';
import { getLengthBucket, reportAnalytics } from '@window/services/analytics';
import { log } from '@window/services/log';
import { store } from '@window/state/store';

/**
 * Metadata may not match its type. A plain text has a length too, so without this check "write"
 * would count as 5 skills.
 */
const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);
/**
 * An empty text becomes undefined, the same as a missing one.
 */
const textOf = (value: unknown) => (typeof value === 'string' && value ? value : undefined);

/** What the user did with a message as a whole. */
export function reportConversationMessageAction(
  message: CoworkMessage,
  actionType: string,
  params: Record<string, string | number | boolean | undefined> = {},
): void {
  logConversationAnalytics('message action', actionType);
  const { type, content, metadata = {} } = message;
  const { length } = content;
  // Both lists are added up: 2 previews and 1 attachment count as 3 images.
  const images = [...listOf(metadata.imageAttachmentPreviews), ...listOf(metadata.imageAttachments)];
  // The caller's params come last and so replace a field of the same name. Of the content, only
  // the length and its bucket are put in here.
  reportAnalytics({
    action: 'vudizizad_conversation_message_action',
    surface: 'conversation',
    actionType,
    messageRole: type,
    messageContentLength: length,
    messageContentLengthBucket: getLengthBucket(length),
    ...getMessageCapabilityAnalyticsParams(message),
    hasAttachments: images.length > 0,
    imageAttachmentCount: images.length,
    hasModelLabel: !!(metadata.modelId || metadata.modelName || metadata.providerKey),
    modelId: textOf(metadata.modelId),
    modelName: textOf(metadata.modelName),
    providerKey: textOf(metadata.providerKey),
    ...params,
  });
}

/** The skills and kits that a message was sent with. */
export function getMessageCapabilityAnalyticsParams({ metadata = {} }: CoworkMessage) {
  const skillIds = listOf(metadata.skillIds);
  const kitIds = listOf(metadata.kitIds);
  // Entries that are not objects are dropped, because reading the id of null would throw.
  const references = listOf(metadata.kitReferences).filter(isRecord);
  // The references are used only when there are no ids. The two are not mixed, so a kit named in
  // both is not counted twice.
  const kits = kitIds.length > 0 ? kitIds : references.map(({ id }) => id);
  return {
    activeSkillCount: skillIds.length,
    activeSkillIds: skillIds.join(','),
    activeKitCount: kits.length,
    activeKitIds: kits.join(','),
  };
}

export const logConversationAnalytics = (eventName: string, actionType: string) =>
  log('debug', 'ConversationAnalytics', `Reporting ${eventName}: ${actionType}.`);

/** What the user did with the conversation as a whole. */
export function reportConversationControl(
  actionType: string,
  params: Record<string, string | number | boolean> = {},
): void {
  // Reads the store directly instead of through a hook, so this can be called from any handler.
  const { currentSession: session, isStreaming } = store.getState().cowork;
  const loaded = session?.messages.length ?? 0;
  // Here params come before the counts and isStreaming, so a caller cannot replace those. Without
  // a known total the loaded count serves for both buckets.
  reportAnalytics({
    action: 'vudizizad_conversation_navigation_action',
    actionType,
    ...params,
    sessionMessageCountBucket: getLengthBucket(loaded),
    totalMessageCountBucket: getLengthBucket(session?.totalMessages ?? loaded),
    isStreaming,
  });
}
