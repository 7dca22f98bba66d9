import { installTestBridge } from '@support/windowBridge';
import type { Artifact } from '@window/services/artifacts';
import { installThemeStyles } from '@window/services/theme/page';
import { createRoot } from 'react-dom/client';
import './page.css';

/** The previews of the window on a page of their own, above a text area. Their files come from a test. */

const files = new Map<string, { base64: string; text: string }>();
const opened: string[] = [];
const missing = (path: string) => ({ success: false, error: `ENOENT: no such file or directory, stat '${path}'` });
installTestBridge({
  'log:fromRenderer': () => undefined,
  'dialog:readFileAsDataUrl': path => {
    const file = files.get(path);
    return file ? { success: true, dataUrl: `data:;base64,${file.base64}` } : missing(path);
  },
  'dialog:readTextFile': path => {
    const file = files.get(path);
    if (!file) return missing(path);
    const { text } = file;
    return { success: true, content: text, size: text.length, readBytes: text.length, truncated: false };
  },
  'shell:openExternal': address => {
    opened.push(address);
    return { success: true };
  },
});
installThemeStyles();

const [{ ArtifactRenderer }, { i18nService }] = await Promise.all([
  import('@window/screens/artifacts/previews'),
  import('@window/services/i18n'),
]);
i18nService.setLanguage('en', { persist: false });
const root = createRoot(document.getElementById('root')!);

const previews = {
  /** What was opened outside of the window. */
  opened,
  /** Takes a file as base64. Decoding it later would take time that no preview takes in the program. */
  put(path: string, base64: string) {
    const text = new TextDecoder().decode(Uint8Array.from(atob(base64), char => char.charCodeAt(0)));
    files.set(path, { base64, text });
  },
  show(artifact: Partial<Artifact>) {
    const whole = { id: 'a', messageId: 'm', sessionId: 's', title: 'A file', content: '', createdAt: 0, ...artifact };
    root.render(
      <div style={{ display: 'flex', flexDirection: 'column', height: '100vh' }}>
        <div style={{ flex: 1, minHeight: 0 }}>
          <ArtifactRenderer artifact={whole as Artifact} />
        </div>
        <textarea aria-label="Beside the preview" rows={2} />
      </div>,
    );
  },
};

declare global {
  interface Window {
    previews: typeof previews;
  }
}
window.previews = previews;
