/**
 * Builds Markdown of a wanted length by joining numbered chapters and cutting the result. The
 * count is rounded up from the length of chapter 0: were that 900 characters, 2,000 would take
 * three chapters. The cut may fall inside a table or formula. Backslashes are doubled because the
 * template literal consumes one.
 */
const CHAPTER = number => `## Chapter ${number}

The site has **three pages**, and \`styles.css\` is loaded twice, see [the notes](notes.md). The time grows with the
number of images, roughly $t(n) = t_0 + 0.8 \\cdot n$.

1. The build script copies \`public/\` before it exists.
2. Two pages share one title.

\`\`\`ts
export async function copyPublic(from: string, to: string): Promise<number> {
  const files = await readdir(from, { recursive: true });
  return files.filter(file => isNewer(join(from, file), join(to, file))).length;
}
\`\`\`

| Page | Size | Time |
|---|---:|---:|
| index.html | 12 KB | 120 ms |
| menu.html | 31 KB | 210 ms |

$$\\bar{t} = \\frac{1}{N} \\sum_{i=1}^{N} \\left( t_0 + c\\, n_i \\right)$$

`;
/** An answer with everything that models write: lists, code, tables, math. */
export const longAnswer = length =>
  Array.from({ length: Math.ceil(length / CHAPTER(0).length) }, (_, index) => CHAPTER(index))
    .join('')
    .slice(0, length);
