/*
 * Feeds messages with odd or partial metadata to the message report and checks the fields that
 * reach the analytics service. The service's sending function is replaced by a spy, so nothing is
 * sent.
 */
import type { CoworkMessage, CoworkMessageMetadata } from '@shared/cowork/records';
import { reportAnalytics } from '@window/services/analytics';
import { expect, test, vi } from 'vitest';
import { reportConversationMessageAction } from './analytics';

// The rest of the module stays real, because the report also uses its length buckets.
vi.mock('@window/services/analytics', async original => ({ ...(await original<object>()), reportAnalytics: vi.fn() }));
// Gives the code a window with just a log bridge, since a log line is written before the report.
vi.stubGlobal('window', { desktopBridge: { log: { fromRenderer: vi.fn() } } });

const message = (metadata: CoworkMessageMetadata): CoworkMessage => ({
  id: 'm',
  type: 'user',
  content: 'Hello',
  timestamp: 0,
  metadata,
});

// Values of the wrong type count as empty lists: the text "write" gives 0 skills, not 5, and the
// number 7 gives 0 images. Empty kitIds fall back to the references, hence "a,b".
test.each([
  [{}, { activeSkillCount: 0, activeKitCount: 0, hasAttachments: false, hasModelLabel: false }],
  [
    { skillIds: 'write', imageAttachments: 7 },
    { activeSkillCount: 0, activeSkillIds: '', imageAttachmentCount: 0 },
  ],
  [
    { kitIds: [], kitReferences: [{ id: 'a' }, { id: 'b' }] },
    { activeKitCount: 2, activeKitIds: 'a,b' },
  ],
  [
    { imageAttachmentPreviews: [{}, {}], modelId: 'm' },
    { hasAttachments: true, imageAttachmentCount: 2, modelId: 'm' },
  ],
])('a message with %j is reported by its numbers', (metadata, expected) => {
  reportConversationMessageAction(message(metadata as CoworkMessageMetadata), 'copy', { result: 'success' });
  // Looks at the last call, so calls from earlier cases do not matter. Fields not listed, such as
  // the length bucket, are ignored.
  expect(reportAnalytics).toHaveBeenLastCalledWith(
    expect.objectContaining({
      action: 'vudizizad_conversation_message_action',
      surface: 'conversation',
      actionType: 'copy',
      messageRole: 'user',
      messageContentLength: 5,
      result: 'success',
      ...expected,
    }),
  );
});
