/*
 * Picks text fields out of untyped tool input and shortens or joins them for one-line summaries.
 */
import { hasText } from '@shared/cowork/text';

export type ToolInput = Record<string, unknown>;

/** The first of the fields that holds text. */
export function getToolInputString(input: ToolInput, keys: readonly string[]): string | undefined {
  return keys.map(key => input[key]).find(hasText);
}

export const FILE_PATH_KEYS = ['file_path', 'path', 'filePath', 'target_file', 'targetFile'];

const PREVIEW_LENGTH = 120;

/**
 * The cut keeps at most 119 characters plus the ellipsis, so the result stays within 120.
 */
export const truncatePreview = (text: string) =>
  text.length > PREVIEW_LENGTH ? `${text.slice(0, PREVIEW_LENGTH - 1).trimEnd()}…` : text;

export const joinParts = (parts: readonly (string | null | undefined)[]) => parts.filter(Boolean).join(' · ');
