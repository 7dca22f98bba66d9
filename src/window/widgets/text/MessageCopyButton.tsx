/*
 * Copies a message to the clipboard and shows a check mark for a while once that has worked. A
 * click awaits the copy, reports the result to onCopy, and then either logs a warning or starts
 * the confirmation timer. The timer lives in a ref, so it outlasts renders without causing any.
 */
import { copyTextToClipboard } from '@window/services/copyText';
import { t } from '@window/services/i18n';
import { Check, Copy } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { classNames } from '../classNames';
import { IconButton } from '../controls/IconButton';

interface MessageCopyButtonProps {
  content: string;
  onCopy?(result: 'success' | 'failed'): void;
  /** While hidden, the button is not a Tab stop. */
  visible?: boolean;
  /** Milliseconds for which it says that it has worked. */
  confirmationTime?: number;
  /** Prefix of the log line for a failed copy. */
  log?: { tag: string; failure: string };
}

const LOG = { tag: 'MessageActionButton', failure: 'Failed to copy message content to the clipboard.' };

export function MessageCopyButton({
  content,
  onCopy,
  visible = true,
  confirmationTime = 2000,
  log = LOG,
}: MessageCopyButtonProps) {
  const [isCopied, setCopied] = useState(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  // Stops a pending timer when the button unmounts.
  useEffect(() => () => clearTimeout(timer.current), []);

  const copy = async () => {
    const works = await copyTextToClipboard(content);
    onCopy?.(works ? 'success' : 'failed');
    if (!works) {
      window.desktopBridge.log.fromRenderer('warn', log.tag, log.failure);
      return;
    }
    // Without this, an earlier timer would end the new confirmation too soon: after copies at 0
    // and 1500 ms, the mark should last until 3500, not 2000.
    clearTimeout(timer.current);
    setCopied(true);
    timer.current = setTimeout(() => setCopied(false), confirmationTime);
  };

  const Icon = isCopied ? Check : Copy;
  return (
    <IconButton
      label={t('copyToClipboard')}
      size="small"
      tabIndex={visible ? undefined : -1}
      className={classNames('transition-opacity', !visible && 'pointer-events-none opacity-0')}
      onClick={event => {
        // Keeps the click from also triggering handlers on elements around the button.
        event.stopPropagation();
        copy();
      }}
    >
      <Icon aria-hidden="true" className={classNames('size-3.5', isCopied && 'text-success')} />
    </IconButton>
  );
}
