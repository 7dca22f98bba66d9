/*
 * A search box that shows each letter at once but passes the text on only after a pause. It reads
 * its initial text on mount alone, so a parent that wants to refill it must mount it anew with
 * another key.
 */
import { t } from '@window/services/i18n';
import { TextInput } from '@window/widgets';
import { startTransition, useEffect, useRef, useState } from 'react';

/** Drawing many cards would hold up the next letter. */
const TYPING_PAUSE_MS = 80;

interface SearchFieldProps {
  initialText: string;
  /** Called once typing pauses. */
  onSearch(text: string): void;
}

export function SearchField({ initialText, onSearch }: SearchFieldProps) {
  const [text, setText] = useState(initialText);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const latestOnSearch = useRef(onSearch);
  // The pending timer then calls the callback of the latest render, not the one from when the key
  // was pressed.
  latestOnSearch.current = onSearch;
  // A search must not be passed on after the field is gone.
  useEffect(() => () => clearTimeout(timer.current), []);
  return (
    <TextInput
      type="search"
      aria-label={t('searchSkills')}
      placeholder={t('searchSkills')}
      value={text}
      onChange={event => {
        const typed = event.target.value;
        setText(typed);
        clearTimeout(timer.current);
        // A transition lets React interrupt drawing the results when more typing comes in.
        timer.current = setTimeout(() => startTransition(() => latestOnSearch.current(typed)), TYPING_PAUSE_MS);
      }}
    />
  );
}
