/*
 * Builds the table that tells the renderer which React component draws which element of a text.
 * Code, formulas, links and pictures go to components of their own; the rest is drawn here. Most
 * entries are functions made anew by each call, which React takes for new component types. A
 * caller should therefore keep the result while its arguments stay the same, or elements are
 * mounted again and a picture forgets that it failed to load.
 */
import type { Element } from 'hast';
import type { Components } from 'hast-util-to-jsx-runtime';
import type { ComponentProps } from 'react';
import { CodeBlock } from '../code/CodeBlock';
import { resolveMarkdownImageSrc } from '../links/imageSrc';
import type { LocalPathResolver } from '../links/localPaths';
import { MarkdownLink } from '../links/MarkdownLink';
import { Formula } from '../math/Formula';
import { type ImageClickHandler, Picture } from './Picture';
import { FORMULA } from './toElements';

export type MarkdownSpacing = 'normal' | 'compact';

/**
 * `node` is optional, since the renderer passes it only when told to.
 */
type Drawn<Name extends keyof React.JSX.IntrinsicElements> = ComponentProps<Name> & { node?: Element };
type Heading = 'h1' | 'h2' | 'h3' | 'h4';

/**
 * Headings have more space above than below, which ties them to the text they introduce.
 */
const SPACINGS = {
  normal: { text: 'my-3', item: 'my-1', heading: 'mt-6 mb-2', rule: 'my-6', image: 'my-3' },
  compact: { text: 'my-1.5', item: 'my-0.5', heading: 'mt-3 mb-1', rule: 'my-3', image: 'my-1.5' },
};

/**
 * The class names are written out in full because Tailwind finds them by scanning the source and
 * would miss names pieced together.
 */
const HEADINGS: Record<Heading, string> = {
  h1: 'text-markdownH1',
  h2: 'text-markdownH2',
  h3: 'text-markdownH3',
  h4: 'text-markdownH4',
};

/** How each element of a text is drawn. */
export function createMarkdownComponents(
  resolveLocalFilePath: LocalPathResolver | undefined,
  showRevealInFolderAction: boolean,
  onImageClick: ImageClickHandler | undefined,
  spacing: MarkdownSpacing,
): Partial<Components> {
  const space = SPACINGS[spacing];
  // The first and last blocks drop their outer margins, which leaves the space around the text to
  // its container.
  const edges = 'first:mt-0 last:mb-0';
  // A list directly within an item gets a small fixed margin in place of that of a whole block.
  const list = `${space.text} ${edges} [li>&]:my-1`;
  const heading = (Name: Heading) => (props: Drawn<Heading>) => (
    <Name className={`${space.heading} font-semibold first:mt-0 ${HEADINGS[Name]}`}>{props.children}</Name>
  );

  return {
    p: ({ children }) => <p className={`${space.text} ${edges}`}>{children}</p>,
    ul: ({ children }) => <ul className={`${list} list-disc pl-5`}>{children}</ul>,
    // `start` keeps the numbers of a list that does not begin at 1.
    ol: ({ children, start }) => (
      <ol start={start} className={`${list} list-decimal pl-6`}>
        {children}
      </ol>
    ),
    // A task shows a checkbox, so its marker is removed and the item moves left into the list's
    // indent.
    li: ({ children, className }) => (
      <li className={`${space.item} ${isTask(className) ? '-ml-4 list-none' : 'marker:text-text-muted'}`}>
        {children}
      </li>
    ),
    blockquote: ({ children }) => (
      <blockquote className={`${space.text} ${edges} border-l-2 pl-4 text-text-secondary`}>{children}</blockquote>
    ),
    hr: () => <hr className={space.rule} />,
    strong: ({ children }) => <strong className="font-semibold">{children}</strong>,
    h1: heading('h1'),
    h2: heading('h2'),
    h3: heading('h3'),
    h4: heading('h4'),
    // A fenced block comes as `code` within `pre`; without the `pre`, its look is left to
    // `CodeBlock`.
    pre: ({ children }) => children,
    code: CodeBlock,
    [FORMULA]: Formula,

    table: ({ children }) => (
      <div className={`${space.text} ${edges} max-w-full overflow-x-auto rounded-lg border`}>
        <table className="min-w-full border-collapse [overflow-wrap:break-word]">{children}</table>
      </div>
    ),
    thead: ({ children }) => <thead className="bg-surface-hover">{children}</thead>,
    tbody: ({ children }) => <tbody>{children}</tbody>,
    tr: ({ children }) => <tr className="border-b last:border-b-0 [thead_&]:border-b">{children}</tr>,
    // The inline `style` carries the alignment of the column and wins over `text-left`.
    th: ({ children, style }) => (
      <th style={style} className="border-r px-3 py-1.5 text-left font-semibold last:border-r-0">
        {children}
      </th>
    ),
    td: ({ children, style }) => (
      <td style={style} className="border-r px-3 py-1.5 align-top last:border-r-0">
        {children}
      </td>
    ),

    img: ({ src, alt = '' }) => {
      const shown = resolveMarkdownImageSrc(src, alt, resolveLocalFilePath);
      // The key gives a changed address a fresh `Picture`, which has no failed load to remember.
      return <Picture key={shown} src={shown} alt={alt} className={space.image} onClick={onImageClick} />;
    },
    a: (props: Drawn<'a'>) => (
      <MarkdownLink
        {...props}
        resolveLocalFilePath={resolveLocalFilePath}
        showRevealInFolderAction={showRevealInFolderAction}
      />
    ),
  };
}

const isTask = (className: unknown) => className === 'task-list-item';
