/*
 * Prints a tool call's arguments: a command as plain text, anything else as a list of names and
 * values.
 */
import { formatContentSize } from '@window/widgets/text';
import type { ToolInput } from './inputText';

const SHOWN_LENGTH = 2000;

const LOOK = 'max-h-80 overflow-auto font-mono text-small break-words whitespace-pre-wrap';

/** The arguments of a call as the agent wrote them. */
export function RawInput({ input, isCommand }: { input: ToolInput; isCommand: boolean }) {
  const fields = Object.entries(input);
  if (fields.length === 0) return null;
  // A command is shown in full and without the other fields. If `command` is not a string, the
  // list below takes over.
  if (isCommand && typeof input.command === 'string') return <pre className={`${LOOK} p-3`}>{input.command}</pre>;
  return (
    <dl className="grid grid-cols-[auto_1fr] gap-x-4 gap-y-1 p-3 text-small">
      {fields.map(([name, value]) => (
        <div key={name} className="contents">
          <dt className="text-text-muted">{name}</dt>
          <dd className={`${LOOK} min-w-0 text-text-secondary`}>{shorten(textOf(value))}</dd>
        </div>
      ))}
    </dl>
  );
}

/**
 * `JSON.stringify` returns undefined for an undefined value, hence the fallback, as `shorten`
 * needs a string.
 */
const textOf = (value: unknown) => (typeof value === 'string' ? value : (JSON.stringify(value, null, 2) ?? ''));

/**
 * Exactly 2000 characters pass unchanged. From 2001 on, the first 2000 are followed by the size of
 * the whole text.
 */
const shorten = (text: string) =>
  text.length > SHOWN_LENGTH ? `${text.slice(0, SHOWN_LENGTH)}… (${formatContentSize(text.length)})` : text;
