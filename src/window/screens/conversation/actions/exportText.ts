/*
 * Exports a session as Markdown or JSON through the desktop bridge. One call of handleExportText
 * gathers the messages, builds the text, hands it over to be saved, and tells the outcome to the
 * analytics and, unless cancelled, in a toast. A flag shared by the module lets one export run at
 * a time, whatever its session or format.
 */
import type { CoworkMessage, CoworkSession } from '@shared/cowork/records';
import { i18nService, t } from '@window/services/i18n';
import { showErrorToast, showToast } from '@window/services/windowEvents';
import { reportConversationControl } from '../analytics';
import {
  buildCoworkSessionJSON,
  buildCoworkSessionMarkdown,
  buildExportFileName,
  type CoworkTextExportFormat,
  mergeCoworkTextExportMessages,
} from './textFormats';

let isExportingText = false;

/** Saves the whole conversation as a text. A second request is ignored while one is under way. */
export async function handleExportText(session: CoworkSession, format: CoworkTextExportFormat): Promise<void> {
  if (isExportingText) return;
  // Set before the first await, so a second click cannot slip in between. The finally block resets
  // it after a failure or a cancelled dialog too.
  isExportingText = true;
  reportConversationControl('export_text_submit', { exportFormat: format });
  const report = (result: string) => reportConversationControl('export_text_result', { exportFormat: format, result });
  try {
    const messages = await loadTextExportMessages(session);
    const answer = await window.desktopBridge.cowork.exportSessionText({
      content:
        format === 'md'
          ? buildCoworkSessionMarkdown(session, messages, i18nService.t)
          : buildCoworkSessionJSON(session, messages),
      defaultFileName: buildExportFileName(session.title, format),
      fileExtension: format,
    });
    // Thrown so that an unsuccessful answer takes the same way as an exception: reported as
    // failed, logged and shown.
    if (!answer.success) throw new Error(answer.error || 'Export failed');
    report(answer.canceled ? 'cancelled' : 'success');
    if (!answer.canceled) showToast(t('coworkExportTextSuccess'));
  } catch (error) {
    report('failed');
    console.error('Failed to export session text:', error);
    showErrorToast(t('coworkExportTextFailed', { error: error instanceof Error ? error.message : '' }));
  } finally {
    isExportingText = false;
  }
}

/** Reads the stored messages unless all of them are loaded. */
async function loadTextExportMessages(session: CoworkSession): Promise<CoworkMessage[]> {
  const { id, messages, messagesOffset } = session;
  // The stored total may be missing or lag behind the window, so the larger count holds. With 40
  // messages loaded and a total of 120, all 120 are read from offset 0.
  const total = Math.max(session.totalMessages ?? 0, messages.length);
  if (messagesOffset <= 0 && messages.length >= total) return messages;
  const read = (limit: number) =>
    window.desktopBridge.cowork.getSessionMessages({ sessionId: id, limit: Math.max(1, limit), offset: 0 });
  let answer = await read(total);
  if (!answer.success) throw new Error(answer.error || 'Failed to load session messages for export');
  // More may have been stored meanwhile.
  if ((answer.total ?? total) > answer.messages.length) {
    // If the first read asked for 120 and the answer speaks of 123, all 123 are read again. Should
    // that fail, the first answer still serves.
    const again = await read(answer.total ?? total);
    if (again.success) answer = again;
  }
  // The loaded messages go second, because for the same id they are newer than the stored ones.
  return mergeCoworkTextExportMessages(answer.messages, messages);
}
