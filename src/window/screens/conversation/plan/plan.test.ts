/*
 * Pins how a plan is cut out of an answer's text and how its section titles become Markdown
 * headings.
 */
import { expect, test } from 'vitest';
import { parseProposedPlanBlock } from './proposedPlan';
import { normalizeProposedPlanMarkdownWithFlag } from './sections';

// A tag that has only begun, such as `<PrO`, is hidden, but a lone `<` stays. An unclosed block
// already counts as a plan, an empty one gives null, and a second block stays in the visible text.
test.each([
  ['no plan ', { visibleText: 'no plan ', planText: null }],
  ['Here: <PrO', { visibleText: 'Here:', planText: null }],
  ['a <', { visibleText: 'a <', planText: null }],
  ['Here:\n<proposed_plan>\nDo it', { visibleText: 'Here:', planText: 'Do it' }],
  ['<proposed_plan></proposed_plan>', { visibleText: '', planText: null }],
  ['a\n<proposed_plan>\np\n</proposed_plan>\nb', { visibleText: 'a\nb', planText: 'p' }],
  [
    'I use <proposed_plan> now.\n<proposed_plan>p</proposed_plan>',
    { visibleText: 'I use <proposed_plan> now.', planText: 'p', ignoredInlineOpenTagCount: 1 },
  ],
  [
    '<proposed_plan>p</proposed_plan><proposed_plan>q</proposed_plan>',
    { visibleText: '<proposed_plan>q</proposed_plan>', planText: 'p' },
  ],
])('%j', (text, expected) => expect(parseProposedPlanBlock(text)).toEqual(expected));

// Plain and bold labels become level two, while an existing `###` keeps its level. `didNormalize`
// is true even where the text comes back unchanged, as for `### Key Changes`.
test.each([
  ['Summary: add a cache', '## Summary\n\nadd a cache'],
  ['### Key Changes', '### Key Changes'],
  ['**Validation**', '## Validation'],
  ['**Validation:** run it', '## Validation\n\nrun it'],
  ['## Summary Add a cache', '## Summary\n\nAdd a cache'],
  ['摘要：加缓存', '## 摘要\n\n加缓存'],
  ['Summary: a. Validation: b.', '## Summary\n\na.\n## Validation\n\nb.'],
])('%j is a section', (line, expected) =>
  expect(normalizeProposedPlanMarkdownWithFlag(line)).toEqual({ text: expected, didNormalize: true }),
);

// Further words in a heading, a label within a sentence or a code fence keep the text as it is.
test.each(['## Summary of changes', 'The summary: short', '```\nSummary: a\n```'])('%j is none', text =>
  expect(normalizeProposedPlanMarkdownWithFlag(text)).toEqual({ text, didNormalize: false }),
);
