/*
 * Prepares the text of a tool result for display. The raw text is taken from the message, cleaned
 * of terminal codes and wrapped with its line count; a very long one is cut to a preview and gets
 * a size label instead of a count.
 */
import type { CoworkMessage } from '@shared/cowork/records';
import { hasText } from '@shared/cowork/text';
import { t } from '@window/services/i18n';
import { cleanTerminalText } from '@window/services/terminalText';
import { formatContentSize } from '@window/widgets/text';

const TOOL_RESULT_COLLAPSED_FULL_DISPLAY_MAX_CHARS = 20_000;
const TOOL_RESULT_COLLAPSED_PREVIEW_MAX_CHARS = 2000;

export interface ToolResultCollapsedDisplay {
  hasText: boolean;
  text: string;
  /** 0 for a large result: counting its lines would mean reading all of it. */
  lineCount: number;
  isLarge: boolean;
  /** Only of a large result. */
  sizeLabel: string | null;
}

const NO_RESULT: ToolResultCollapsedDisplay = {
  hasText: false,
  text: '',
  lineCount: 0,
  isLarge: false,
  sizeLabel: null,
};

/** Falls back to the error text when there is no other result. */
export function getToolResultRawText({ content, metadata }: CoworkMessage): string {
  return [content, metadata?.toolResult, metadata?.error].find(hasText) ?? '';
}

export const getToolResultDisplay = (result: CoworkMessage): string =>
  cleanTerminalText(getToolResultRawText(result)).trimEnd();

export const getToolResultLineCount = (text: string): number => (text ? text.split('\n').length : 0);

export function getToolResultCollapsedDisplay(result: CoworkMessage): ToolResultCollapsedDisplay {
  const raw = getToolResultRawText(result);
  if (!raw) return NO_RESULT;
  // The limit applies to the raw length: 20,000 characters are still shown whole, 20,001 give a
  // preview. The slice comes before the cleaning, so that no more than 2000 characters have to be
  // cleaned.
  if (raw.length > TOOL_RESULT_COLLAPSED_FULL_DISPLAY_MAX_CHARS) {
    return {
      hasText: true,
      text: cleanTerminalText(raw.slice(0, TOOL_RESULT_COLLAPSED_PREVIEW_MAX_CHARS)),
      lineCount: 0,
      isLarge: true,
      sizeLabel: formatContentSize(raw.length),
    };
  }
  const text = getToolResultDisplay(result);
  // Text is checked again because cleaning and trimming can leave nothing of a raw result that had
  // some. The trimmed end also keeps a final line break from counting as a further line.
  return { ...NO_RESULT, hasText: hasText(text), text, lineCount: hasText(text) ? getToolResultLineCount(text) : 0 };
}

export const getToolResultLineCountSummary = (count: number): string =>
  count === 1 ? t('coworkToolResultLine') : t('coworkToolResultLines', { count });
