/*
 * Checks the pages that buildBrowserHtml makes for a drawing, for HTML and for a kind without a
 * page.
 */
import type { Artifact } from '@window/services/artifacts';
import { expect, test } from 'vitest';
import { buildBrowserHtml } from './openOutside';

/**
 * The title carries markup too, so the pattern below also fails when the title is not escaped.
 */
const artifact = (type: Artifact['type'], content: string) =>
  ({ type, content, title: '</title><script>' }) as Artifact;

test('a drawing for the outside browser can run nothing there', async () => {
  const page = (await buildBrowserHtml(artifact('svg', '<svg onload="alert(1)"><script>"</script></svg>')))!;
  expect(page).toContain('<img');
  expect(page).not.toMatch(/<script|onload="|<svg/);
  expect(await buildBrowserHtml(artifact('html', '<p>'))).toBe('<p>');
  expect(await buildBrowserHtml(artifact('text', 'x'))).toBeUndefined();
});
