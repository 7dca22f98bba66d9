/*
 * Shows one code block in a dialog with a read-only editor and buttons for search, wrapping,
 * copying and leaving. CodeEditorView reports its view through takeView, and the search buttons
 * and keys do nothing to the editor before that. Whether the search panel is open is known to the
 * editor alone: the toggle asks it to open or close, and onSearchOpenChange brings the answer back
 * into searchOpen. Reports of what the user did go out through onAction, if the caller gave one.
 */
import { closeSearchPanel, openSearchPanel } from '@codemirror/search';
import type { EditorView } from '@codemirror/view';
import { t } from '@window/services/i18n';
import { Minimize2, Search, WrapText } from 'lucide-react';
import { useCallback, useEffect, useRef, useState } from 'react';
import { classNames } from '../../../classNames';
import { IconButton } from '../../../controls/IconButton';
import { Modal } from '../../../dialogs/Modal';
import { useDialogFocus } from '../../../dialogs/useDialogFocus';
import { MessageCopyButton } from '../../MessageCopyButton';
import { useIsDark } from '../../useIsDark';
import { isPlainText } from '../codeLanguages';
import { CodeEditorView } from './CodeEditorView';
import { useLanguageSupport } from './useLanguageSupport';

interface CodeFullscreenModalProps {
  code: string;
  lang?: string;
  /** Told what the user did. */
  onAction?(action: string, params: Record<string, string>): void;
  onClose(): void;
}

/**
 * Goes along with each report from here, so that a copy made in the viewer differs from one made
 * in the block, which reports the source "block".
 */
const SOURCE = { source: 'fullscreen' };
const CONFIRMATION_TIME = 1500;

/** Prose has long lines; a program has its own. */
const shouldWrapByDefault = (lang = '') => isPlainText(lang) || /^(?:markdown|md)$/i.test(lang);

/** One code block over the whole window. */
export default function CodeFullscreenModal({ code, lang, onAction, onClose }: CodeFullscreenModalProps) {
  const isDark = useIsDark();
  const langSupport = useLanguageSupport(lang);
  // The language decides only the first value; after that the choice is the user's, even if lang
  // changes.
  const [wrap, setWrap] = useState(() => shouldWrapByDefault(lang));
  // Follows the editor, so the button in the header is also right after the panel was closed by
  // its own button or by a key.
  const [searchOpen, setSearchOpen] = useState(false);
  const [view, setView] = useState<EditorView>();
  const panel = useDialogFocus<HTMLDivElement>();
  // Must stay the same function. CodeEditorView runs its effect again for a new one, and the focus
  // would jump from the search field back to the editor on the drawing that follows the opening of
  // the panel.
  const takeView = useCallback((ready: EditorView | undefined) => {
    setView(ready);
    ready?.focus();
  }, []);

  // Before anything inside gets the key: Escape closes the viewer, wherever it is pressed. The key for the search is
  // kept from the browser, and the editor does nothing with a key that somebody has taken.
  const latest = useRef({ view, onClose });
  // The listener below is added once, so it has to find the view and onClose of the newest drawing
  // here; its own closure would keep those of the first, when there was no view.
  latest.current = { view, onClose };
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      const { view, onClose } = latest.current;
      // With Shift or Caps Lock the key arrives as "F", hence the lower case.
      const isSearch = event.key.toLowerCase() === 'f' && (event.ctrlKey || event.metaKey);
      // While an input method composes text, Escape belongs to it and must not close the viewer.
      if (event.isComposing || (event.key !== 'Escape' && !isSearch)) return;
      event.preventDefault();
      event.stopPropagation();
      // Without a view the search key is still kept from the browser, but opens nothing.
      if (!isSearch) onClose();
      else if (view) openSearchPanel(view);
    };
    window.addEventListener('keydown', onKeyDown, true);
    // The capture flag has to be the same as on adding, or the listener would stay on the window
    // after the viewer is gone.
    return () => window.removeEventListener('keydown', onKeyDown, true);
  }, []);

  const toggleWrap = () => {
    // wrap still holds the state before the click, so true is reported as disabled.
    onAction?.(wrap ? 'code_wrap_disabled' : 'code_wrap_enabled', SOURCE);
    setWrap(!wrap);
  };
  const toggleSearch = () => {
    // Nothing is reported either while there is no editor to search in.
    if (!view) return;
    onAction?.(searchOpen ? 'code_search_close' : 'code_search_open', SOURCE);
    if (searchOpen) {
      closeSearchPanel(view);
      return;
    }
    // The focus passes through the editor and ends in the search field, which the panel's mount
    // focuses.
    view.focus();
    openSearchPanel(view);
  };

  return (
    <Modal
      onClose={onClose}
      className="h-full w-full"
      overlayClassName="fixed inset-0 z-[9999] bg-black/50 p-4 backdrop-blur-sm animate-appear"
    >
      <div
        ref={panel}
        role="dialog"
        aria-modal="true"
        aria-label={lang ?? 'code'}
        tabIndex={-1}
        className="flex h-full flex-col overflow-hidden rounded-xl bg-surface shadow-floating outline-none"
      >
        <header className="flex h-11 shrink-0 items-center gap-1 border-b pr-2 pl-4">
          <span className="min-w-0 flex-1 truncate text-text-secondary">{lang ?? 'code'}</span>
          <IconButton
            label={t(searchOpen ? 'codeBlockSearchClose' : 'codeBlockSearch')}
            size="small"
            aria-pressed={searchOpen}
            className={pressedLook(searchOpen)}
            onClick={toggleSearch}
          >
            <Search aria-hidden="true" className="size-4" />
          </IconButton>
          <IconButton
            label={t(wrap ? 'codeBlockWordWrapOff' : 'codeBlockWordWrap')}
            size="small"
            aria-pressed={wrap}
            className={pressedLook(wrap)}
            onClick={toggleWrap}
          >
            <WrapText aria-hidden="true" className="size-4" />
          </IconButton>
          <MessageCopyButton
            content={code}
            confirmationTime={CONFIRMATION_TIME}
            onCopy={result => onAction?.('code_copy', { ...SOURCE, result })}
          />
          <span className="mx-1 h-4 w-px bg-border" />
          <IconButton label={t('codeBlockFullscreenExit')} size="small" onClick={onClose}>
            <Minimize2 aria-hidden="true" className="size-4" />
          </IconButton>
        </header>
        <div className="min-h-0 flex-1">
          <CodeEditorView
            doc={code}
            isDark={isDark}
            wrap={wrap}
            langSupport={langSupport}
            onViewReady={takeView}
            onSearchOpenChange={setSearchOpen}
          />
        </div>
      </div>
    </Modal>
  );
}

const pressedLook = (isPressed: boolean) => classNames(isPressed && 'bg-surface-hover');
