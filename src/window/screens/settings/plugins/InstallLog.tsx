import { t } from '@window/services/i18n';
import { useEffect, useRef, useState } from 'react';

/** A chatty installation must not fill the memory. */
const MAX_CHARS = 20_000;

/** What the installation says while it runs. */
export function useInstallLog() {
  const [text, setText] = useState('');
  useEffect(
    () => window.desktopBridge.plugins.onInstallLog(more => setText(before => (before + more).slice(-MAX_CHARS))),
    [],
  );
  return { text, clear: () => setText('') };
}

export function InstallLog({ text }: { text: string }) {
  const panel = useRef<HTMLPreElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: follows the newest line
  useEffect(() => void panel.current?.scrollTo({ top: panel.current.scrollHeight }), [text]);
  if (!text) return null;
  return (
    <pre
      ref={panel}
      role="log"
      aria-label={t('pluginsProgress')}
      className="max-h-32 overflow-auto rounded-lg bg-surface p-2 font-mono text-small text-text-secondary whitespace-pre-wrap wrap-anywhere"
    >
      {text}
    </pre>
  );
}
