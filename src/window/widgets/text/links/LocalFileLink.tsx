/*
 * Draws a link to a local path with an icon that fits it, and for files a button that shows them
 * in their folder. A click does not follow the `href`: it hands the path, the link's text and the
 * anchor itself to the function that opens or reveals. Both need the anchor to find a second path
 * among the links before it when the first one fails.
 */
import { t } from '@window/services/i18n';
import { File, Folder, FolderOpen } from 'lucide-react';
import type { ReactNode } from 'react';
import { looksLikeDirectory, toFileHref } from './addresses';
import type { LocalPathResolver } from './localPaths';
import { LINK_LOOK } from './look';
import { openLocalFile, revealLocalFile } from './openLocalFile';

interface LocalFileLinkProps {
  path: string;
  title?: string;
  text: string;
  resolveLocalFilePath?: LocalPathResolver;
  showReveal: boolean;
  children: ReactNode;
}

/** Opens a file or directory of the user's. */
export function LocalFileLink({ path, title, text, resolveLocalFilePath, showReveal, children }: LocalFileLinkProps) {
  // Judged by the path's text alone: `/proj/src` counts as a directory, `/proj/a.md` as a file.
  const isDirectory = looksLikeDirectory(path);
  const Icon = isDirectory ? Folder : File;
  const target = { path, text, resolve: resolveLocalFilePath };
  return (
    <span className="group/file relative">
      <a
        href={toFileHref(path)}
        title={title ?? path}
        className={LINK_LOOK}
        onClick={event => {
          // The desktop shell opens the path, so the page must not navigate to the `file:`
          // address.
          event.preventDefault();
          openLocalFile({ ...target, link: event.currentTarget });
        }}
      >
        {children}
        <Icon aria-hidden="true" className="ml-1 inline size-[0.9em] align-[-0.1em]" />
      </a>
      {showReveal && !isDirectory && (
        // Floats over the following text, so it takes no space while hidden.
        <button
          type="button"
          title={t('showInFolder')}
          aria-label={t('showInFolder')}
          className="pointer-events-none absolute ml-0.5 rounded bg-surface-raised p-1 text-text-muted opacity-0 hover:text-foreground group-focus-within/file:pointer-events-auto group-focus-within/file:opacity-100 group-hover/file:pointer-events-auto group-hover/file:opacity-100"
          onClick={event => {
            event.preventDefault();
            event.stopPropagation();
            // The button is a sibling of the anchor, so the anchor is reached through the span
            // around both.
            revealLocalFile({ ...target, link: event.currentTarget.parentElement!.querySelector('a')! });
          }}
        >
          <FolderOpen aria-hidden="true" className="size-3.5" />
        </button>
      )}
    </span>
  );
}
