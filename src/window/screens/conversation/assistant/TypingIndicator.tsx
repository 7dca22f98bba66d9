/** Stands where the answer will begin. */
export function TypingIndicator() {
  // The delays let the dots pulse one after another, 160 ms apart. Screen readers skip them.
  return (
    <div className="flex h-7 items-center gap-1" aria-hidden="true">
      {[0, 160, 320].map(delay => (
        <span
          key={delay}
          className="size-1.5 animate-pulse rounded-full bg-text-muted"
          style={{ animationDelay: `${delay}ms` }}
        />
      ))}
    </div>
  );
}
