/*
 * Checks how a `SKILL.md` is split into front matter and body, and which fallbacks fill in what
 * the front matter lacks.
 */
import { expect, test, vi } from 'vitest';
import { readSkillDefinition } from './definition';
import { parseFrontmatter } from './frontmatter';

// The block has to start the text and be closed, otherwise everything is body. An indented `---`
// inside a YAML text doesn't close it, and a YAML list counts as no fields.
test.each([
  ['\uFEFF---\r\nname: a\r\n---\r\nBody', { name: 'a' }, 'Body'],
  ['---\n---\nBody', {}, 'Body'],
  ['---\nname: a\nnote: |\n  x\n  --- y\n---', { name: 'a', note: 'x\n--- y\n' }, ''],
  ['---\n- a\n---\nBody', {}, 'Body'],
  ['Text\n---\nname: a\n---\n', {}, 'Text\n---\nname: a\n---\n'],
  ['---\nname: a\nBody', {}, '---\nname: a\nBody'],
])('%j', (raw, frontmatter, body) => {
  expect(parseFrontmatter(raw)).toEqual({ frontmatter, body });
});

test('keeps a skill whose YAML is broken', () => {
  // Keeps the expected warning out of the output and lets the test count it.
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  expect(readSkillDefinition('---\nname: [a\n---\n# Title\n\nDoes\nthings.\n\nMore.', 'folder')).toEqual({
    name: 'folder',
    description: 'Does things.',
    isOfficial: false,
    prompt: '# Title\n\nDoes\nthings.\n\nMore.',
  });
  expect(warn).toHaveBeenCalledOnce();
  warn.mockRestore();
});

// A blank name falls back to the folder, but a blank description stays empty. The number 0 counts
// as no name, 7 becomes text.
test.each([
  ['name: " "\ndescription: "  "', { name: 'folder', description: '' }],
  ['name: 0', { name: 'folder', description: 'folder' }],
  ['name: 7\nversion: 2', { name: '7', version: '2' }],
  ['version: "1.10"\nofficial: true', { version: '1.10', isOfficial: true }],
  ['metadata: {version: 1.5}', { version: '1.5' }],
  ['version: [1]\nmetadata: {version: 1.5}', { isOfficial: false }],
])('front matter %j', (yaml, expected) => {
  const definition = readSkillDefinition(`---\n${yaml}\n---\n`, 'folder');
  expect(definition).toMatchObject(expected);
  // `toMatchObject` ignores additional fields, so a version that shouldn't be there has to be
  // looked for separately.
  expect(definition.version).toBe('version' in expected ? expected.version : undefined);
});
