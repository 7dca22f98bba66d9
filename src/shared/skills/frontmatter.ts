import { parse } from 'yaml';
import { recordOf } from '../json';

const FRONT_MATTER = /^---[ \t]*\r?\n((?:[\s\S]*?\n)?)---[ \t]*(?:\r?\n|$)/;

export interface Frontmatter {
  frontmatter: Record<string, unknown>;
  /** The text after the block. */
  body: string;
}

/**
 * Splits a `SKILL.md` into its YAML block and the instructions. Invalid YAML is ignored, so that the skill can still be
 * used.
 */
export function parseFrontmatter(raw: string): Frontmatter {
  const text = raw.replace(/^\uFEFF/, '');
  const block = FRONT_MATTER.exec(text);
  if (!block) return { frontmatter: {}, body: text };
  return { frontmatter: parseYamlMapping(block[1]!), body: text.slice(block[0].length) };
}

function parseYamlMapping(yaml: string): Record<string, unknown> {
  try {
    const parsed: unknown = parse(yaml, { logLevel: 'error' });
    return recordOf(parsed);
  } catch (error) {
    console.warn('[skills] Failed to parse YAML frontmatter:', error);
    return {};
  }
}
