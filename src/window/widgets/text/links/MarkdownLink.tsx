/*
 * Sorts a link by its address and draws it as nothing, a plain label, an external link, a local
 * file or an ordinary anchor. The order of the tests matters: the resolver is asked only about
 * addresses that are neither internal nor external.
 */
import { safeDecode } from '@shared/url';
import type { Element } from 'hast';
import type { ComponentProps } from 'react';
import { plainTextOf } from '../markdown/toElements';
import { isExternalHref, isInternalHref, isLikelyLocalFilePath, pathOfAddress } from './addresses';
import { LocalFileLink } from './LocalFileLink';
import type { LocalPathResolver } from './localPaths';
import { LINK_LOOK } from './look';
import { openExternalViaAnchorFallback, openExternalViaDefaultBrowser } from './openExternal';

interface MarkdownLinkProps extends ComponentProps<'a'> {
  node?: Element;
  resolveLocalFilePath?: LocalPathResolver;
  showRevealInFolderAction: boolean;
}

export function MarkdownLink({
  node,
  href = '',
  title,
  children,
  resolveLocalFilePath,
  showRevealInFolderAction,
}: MarkdownLinkProps) {
  // Cards show these.
  if (href.startsWith('#artifact-')) return null;
  const address = href.trim();

  // An address such as `#part` becomes a label that cannot be clicked, with the address as its
  // title.
  if (isInternalHref(address)) {
    return (
      <span
        title={address}
        className="inline-block max-w-full truncate rounded bg-surface-hover px-1.5 align-bottom text-text-secondary"
      >
        {children}
      </span>
    );
  }
  if (isExternalHref(address)) {
    return (
      <a
        href={address}
        title={title}
        target="_blank"
        rel="noopener noreferrer"
        className={LINK_LOOK}
        onClick={async event => {
          if (!window.desktopBridge?.shell?.openExternal) return;
          // This has to come before the `await`, since the browser follows the link as soon as the
          // event has been dispatched.
          event.preventDefault();
          if (!(await openExternalViaDefaultBrowser(address))) openExternalViaAnchorFallback(address);
        }}
      >
        {children}
      </a>
    );
  }
  // The resolver's answer goes before the guess from the address's form, so even a bare `notes`
  // can become a file link.
  const resolved = address && resolveLocalFilePath?.(address, plainTextOf(node));
  if (resolved || isLikelyLocalFilePath(address)) {
    return (
      <LocalFileLink
        path={resolved ? safeDecode(resolved) : pathOfAddress(address)}
        title={title}
        text={plainTextOf(node)}
        resolveLocalFilePath={resolveLocalFilePath}
        showReveal={showRevealInFolderAction}
      >
        {children}
      </LocalFileLink>
    );
  }
  // An empty address leaves out the `href`, as an empty one would point to the page itself.
  return (
    <a href={address || undefined} title={title} target="_blank" rel="noopener noreferrer" className={LINK_LOOK}>
      {children}
    </a>
  );
}
