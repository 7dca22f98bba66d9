/*
 * Builds the search panel from plain DOM elements, while the query itself lives in the editor's
 * state. A change in the field or a checkbox goes through handOver, which dispatches a new
 * SearchQuery. The panel's update then sees that effect, and showQuery writes the field, the boxes
 * and the count from the state. A query set from elsewhere arrives by the same way. Stepping only
 * moves the selection, which refreshes the count through update as well.
 */
import { closeSearchPanel, getSearchQuery, SearchQuery, setSearchQuery } from '@codemirror/search';
import { type EditorView, type Panel, runScopeHandlers, type ViewUpdate } from '@codemirror/view';
import { t } from '@window/services/i18n';
import { getMatchInfo, goToNextMatch, goToPrevMatch } from './matches';

/** What to look for, how many there are, and ways from one to the next. */
export function buildSearchPanel(view: EditorView): Panel {
  const field = element('input', 'cm-search-input', { name: 'search', placeholder: t('codeSearchFind') });
  field.setAttribute('aria-label', t('codeSearchFind'));
  // Where the editor's own key for the search leads while the panel is open.
  field.setAttribute('main-field', '');
  const count = element('span', 'cm-search-count');
  const matchCase = option('case', t('codeSearchMatchCase'));
  const regexp = option('re', t('codeSearchRegexp'));

  // A click on an arrow takes the focus along, so it is given back to the field for typing on.
  const step = (go: (view: EditorView) => boolean) => {
    go(view);
    field.focus();
  };
  const handOver = () => {
    const query = new SearchQuery({
      search: field.value,
      caseSensitive: matchCase.box.checked,
      regexp: regexp.box.checked,
    });
    // An equal query is not dispatched, which spares the editor a transaction and the panel
    // another count.
    if (!query.eq(getSearchQuery(view.state))) view.dispatch({ effects: setSearchQuery.of(query) });
  };
  const showQuery = () => {
    const query = getSearchQuery(view.state);
    if (field.value !== query.search) field.value = query.search;
    matchCase.box.checked = query.caseSensitive;
    regexp.box.checked = query.regexp;
    const { total, current } = getMatchInfo(view.state);
    // An invalid expression also has a total of 0, so it has to be told apart from a search
    // without matches.
    const isInvalid = query.regexp && !query.valid;
    // With five matches this reads "2 / 5" when the second is selected, and "5" when the selection
    // is on none.
    const found = current ? `${current} / ${total}` : `${total}`;
    count.classList.toggle('cm-search-count--none', !!query.search && total === 0);
    count.textContent = !query.search ? '' : isInvalid ? '!' : total ? found : t('codeSearchNoMatch');
  };

  field.addEventListener('input', handOver);
  matchCase.box.addEventListener('change', handOver);
  regexp.box.addEventListener('change', handOver);

  const dom = element('div', 'cm-search-custom');
  dom.append(
    field,
    button('cm-search-nav-btn', t('codeSearchPrev'), 'm15 18-6-6 6-6', () => step(goToPrevMatch)),
    button('cm-search-nav-btn', t('codeSearchNext'), 'm9 18 6-6-6-6', () => step(goToNextMatch)),
    count,
    element('span', 'cm-search-sep'),
    matchCase.label,
    regexp.label,
    button('cm-search-close-btn', t('codeSearchClose'), 'M18 6 6 18M6 6l12 12', () => closeSearchPanel(view)),
  );
  dom.addEventListener('keydown', event => {
    // Enter during composition confirms the input method's text and must not move on to another
    // match.
    const isStep = event.key === 'Enter' && event.target === field && !event.isComposing;
    if (isStep) (event.shiftKey ? goToPrevMatch : goToNextMatch)(view);
    // Other keys go to the bindings for the scope "search-panel", such as those of searchKeymap. A
    // step ends the condition early, so one Enter is not handled twice.
    if (isStep || runScopeHandlers(view, event, 'search-panel')) event.preventDefault();
  });

  return {
    dom,
    top: true,
    // The field can take the focus only now that the panel is in the page. Selecting its text lets
    // the next typing replace the old query.
    mount() {
      showQuery();
      field.focus();
      field.select();
    },
    update({ selectionSet, docChanged, transactions }: ViewUpdate) {
      // A new query comes as an effect, with neither the text nor the selection changed. Updates
      // without any of the three, such as scrolling, skip the count, which goes through the whole
      // document.
      if (selectionSet || docChanged || transactions.some(({ effects }) => effects.length > 0)) showQuery();
    },
  };
}

/**
 * Sets properties of the element and not attributes: onclick can thus be a function, while
 * aria-label and main-field are set separately with setAttribute.
 */
function element<Name extends keyof HTMLElementTagNameMap>(
  name: Name,
  className: string,
  properties: Partial<HTMLElementTagNameMap[Name]> = {},
): HTMLElementTagNameMap[Name] {
  return Object.assign(document.createElement(name), { className, ...properties });
}

/**
 * The box lies inside its label, so a click on the words switches it too.
 */
function option(name: string, text: string) {
  const label = element('label', 'cm-search-opt');
  const box = element('input', '', { type: 'checkbox', name });
  label.append(box, text);
  return { label, box };
}

function button(className: string, label: string, path: string, onClick: () => void): HTMLButtonElement {
  const made = element('button', className, { type: 'button', title: label, onclick: onClick });
  made.setAttribute('aria-label', label);
  // Parsing the string puts svg and path into the SVG namespace, which document.createElement
  // would not do.
  made.innerHTML = `<svg width="14" height="14" viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="2" stroke-linecap="round" stroke-linejoin="round" aria-hidden="true"><path d="${path}"/></svg>`;
  return made;
}
