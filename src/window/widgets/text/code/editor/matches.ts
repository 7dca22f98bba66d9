/*
 * Finds the matches of the editor's current search query and moves the selection among them. Each
 * call searches the whole document anew, so nothing here has to be kept in step with edits.
 */
import { getSearchQuery, type SearchQuery } from '@codemirror/search';
import type { EditorState } from '@codemirror/state';
import { EditorView } from '@codemirror/view';

interface Match {
  from: number;
  to: number;
}

/** How many matches there are, and which of them is selected: from 1, 0 for none. */
export function getMatchInfo(state: EditorState): { total: number; current: number } {
  const matches = findMatches(state, getSearchQuery(state));
  const { from, to } = state.selection.main;
  // A selection that covers the second match exactly gives 2. One that differs by a single
  // character is not found, and -1 + 1 gives 0.
  return { total: matches.length, current: matches.findIndex(match => match.from === from && match.to === to) + 1 };
}

/** Wraps around at the last match. Returns whether the selection has moved. */
export function goToNextMatch(view: EditorView): boolean {
  const matches = findMatches(view.state, getSearchQuery(view.state));
  const { to } = view.state.selection.main;
  // With matches at 0–2 and 5–7 and the first selected, the next must start at 2 or later, which
  // is 5–7. From there none follows, so the first is taken.
  return select(view, matches.find(({ from }) => from >= to) ?? matches[0]);
}

export function goToPrevMatch(view: EditorView): boolean {
  const matches = findMatches(view.state, getSearchQuery(view.state));
  const { from } = view.state.selection.main;
  return select(view, matches.findLast(({ to }) => to <= from) ?? matches.at(-1));
}

function findMatches(state: EditorState, query: SearchQuery): Match[] {
  if (!query.search || !query.valid) return [];
  // A search that throws counts as one without matches.
  try {
    const cursor = query.getCursor(state);
    const matches: Match[] = [];
    for (let next = cursor.next(); !next.done; next = cursor.next()) {
      const { from, to } = next.value;
      // A regular expression such as x* can match nothing at all; a match without length could not
      // be seen when selected.
      if (to > from) matches.push({ from, to });
    }
    return matches;
  } catch {
    return [];
  }
}

function select(view: EditorView, match: Match | undefined): boolean {
  if (!match) return false;
  view.dispatch({
    selection: { anchor: match.from, head: match.to },
    effects: EditorView.scrollIntoView(match.from, { y: 'nearest' }),
    userEvent: 'select.search',
  });
  return true;
}
