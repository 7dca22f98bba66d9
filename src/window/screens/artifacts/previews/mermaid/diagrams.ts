import scriptAddress from './frameScript?worker&url';

type Renderer = typeof import('./frameScript');

/**
 * While a diagram is laid out, its labels and styles are part of a page, and may ask the network for whatever they name.
 * So that page is not the window's, and its policy lets nothing out.
 */
const POLICY = `default-src 'none'; script-src ${location.origin}; style-src 'unsafe-inline'; img-src data: blob:`;

let mermaidInitialized: { isDark: boolean; renderer: Promise<Renderer> } | undefined;

/** Once in the life of the window: a diagram keeps its look when the window's changes. */
function initMermaid(): Promise<Renderer> {
  if (mermaidInitialized) return mermaidInitialized.renderer;
  const isDark = document.documentElement.classList.contains('dark');
  const renderer = openFrame().then(diagrams => {
    diagrams.initMermaid(isDark);
    return diagrams;
  });
  mermaidInitialized = { isDark, renderer };
  renderer.catch(() => {
    mermaidInitialized = undefined;
  });
  return renderer;
}

function openFrame(): Promise<Renderer> {
  const frame = document.createElement('iframe');
  frame.tabIndex = -1;
  frame.ariaHidden = 'true';
  frame.style.cssText =
    'position: fixed; inset: 0; width: 100%; height: 100%; visibility: hidden; pointer-events: none';
  frame.srcdoc = `<!doctype html><meta http-equiv="Content-Security-Policy" content="${POLICY}"><body>`;
  return new Promise((resolve, reject) => {
    frame.onload = () => {
      const script = frame.contentDocument!.createElement('script');
      script.type = 'module';
      script.src = new URL(scriptAddress, location.href).href;
      script.onload = () => resolve((frame.contentWindow as unknown as { diagrams: Renderer }).diagrams);
      script.onerror = () => {
        frame.remove();
        reject(new Error('Failed to render diagram'));
      };
      frame.contentDocument!.head.append(script);
    };
    document.body.append(frame);
  });
}

/** The colour below a diagram, which goes with its lines. */
export const sheetColour = () => (mermaidInitialized?.isDark ? '#1f2430' : '#fff');

/** The markup of a diagram's drawing. Fails with the words of its parser. */
export async function renderDiagram(artifactId: string, source: string): Promise<string> {
  const renderer = await initMermaid();
  return renderer.renderDiagram(`mermaid-${artifactId.replace(/[^a-z\d]/gi, '')}`, source);
}
