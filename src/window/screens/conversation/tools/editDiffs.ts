import { recordsOf } from '@shared/json';
import { normalizeToolName } from '@window/services/cowork/turns';
import { FILE_PATH_KEYS, type ToolInput } from './inputText';

export interface EditDiff {
  filePath?: string;
  oldStr: string;
  newStr: string;
}

const EDIT_TOOLS = new Set(['edit', 'editfile', 'multiedit']);
const OLD_KEYS = ['old_str', 'old_string', 'old_text', 'oldStr', 'oldText', 'search'];
const NEW_KEYS = ['new_str', 'new_string', 'new_text', 'newStr', 'newText', 'replace'];

/** An empty text is valid: it means a pure insertion or deletion. */
const textOf = (input: ToolInput, keys: readonly string[]) =>
  keys.map(key => input[key]).find(value => typeof value === 'string');

const NUMBERED_LINE = /^(\d+): (.*)$/;

/**
 * Finds the new text in the numbered lines of the tool's result and returns the number of its first line. Returns nothing
 * when the result has no numbers or shows the text in several places.
 */
export function findFirstLine(result: string, newText: string): number | undefined {
  if (!newText.trim()) return undefined;
  const lines = newText.split('\n');
  const shown = result.split('\n').map(line => NUMBERED_LINE.exec(line));
  // An edit may begin and end within a line.
  const isLine = (text: string | undefined, offset: number) =>
    offset === 0
      ? text?.includes(lines[0]!)
      : offset === lines.length - 1
        ? text?.startsWith(lines[offset]!)
        : text === lines[offset];
  const places = shown.filter((_, index) => lines.every((_, offset) => isLine(shown[index + offset]?.[2], offset)));
  return places.length === 1 ? Number(places[0]![1]) : undefined;
}

/** What an editing tool was told to replace by what. */
export function extractDiffFromToolInput(toolName?: string, input?: ToolInput): EditDiff[] | null {
  if (!toolName || !input || !EDIT_TOOLS.has(normalizeToolName(toolName))) return null;
  const filePath = textOf(input, FILE_PATH_KEYS);
  const toDiff = (edit: ToolInput): EditDiff[] => {
    const [oldStr, newStr] = [textOf(edit, OLD_KEYS), textOf(edit, NEW_KEYS)];
    return oldStr === undefined || newStr === undefined ? [] : [{ filePath, oldStr, newStr }];
  };

  const [own] = toDiff(input);
  if (own) return [own];
  const edits = input.edits ?? input.changes ?? input.operations;
  const diffs = recordsOf(edits).flatMap(toDiff);
  return diffs.length > 0 ? diffs : null;
}
