const SHOWN_LINES = 3;

/** The end of what a command has printed so far. It has its full height from the first line on, so nothing jumps. */
export function RunningOutput({ text }: { text: string }) {
  if (!text) return null;
  const lines = text.trimEnd().split('\n').slice(-SHOWN_LINES);
  return (
    <pre className="mx-1.5 mb-1 h-[54px] overflow-hidden font-mono text-small text-text-muted">
      {lines.map((line, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: three places, each with its line
        <span key={index} className="block truncate">
          {line || ' '}
        </span>
      ))}
    </pre>
  );
}
