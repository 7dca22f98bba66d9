/*
 * Leads from an excerpt back to its answer in the open conversation, or shows a toast if that
 * answer is not in the document.
 */
import { t } from '@window/services/i18n';
import { showToast } from '@window/services/windowEvents';
import { reportConversationControl } from '../analytics';

const FLASH_MS = 1_600;
const FLASH = ['ring-2', 'ring-primary/50', 'rounded-md'];

/** Scrolls to the answer that an excerpt comes from, and marks it for a moment. */
export function handleLocateSelectedText(messageId: string): void {
  // Escaped because an id with a quote or backslash would otherwise break the selector and make
  // `querySelector` throw.
  const source = document.querySelector(
    `[data-conversation-scroller] [data-cowork-assistant-message-id="${CSS.escape(messageId)}"]`,
  );
  // Reported before the early return, so that failures are counted too.
  reportConversationControl('selected_text_locate_source', { result: source ? 'success' : 'failed' });
  if (!source) {
    showToast(t('coworkSelectedTextSourceUnavailable'));
    return;
  }
  source.scrollIntoView({ behavior: 'smooth', block: 'center' });
  source.classList.add(...FLASH);
  setTimeout(() => source.classList.remove(...FLASH), FLASH_MS);
}
