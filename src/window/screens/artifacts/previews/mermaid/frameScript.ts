import mermaid from 'mermaid';

// Runs in the frame of `diagrams.ts`, not in the window's page.

/** Text may be emphasised and broken. Nothing else belongs into a label. */
const LABELS = {
  ALLOWED_TAGS: ['#text', 'b', 'strong', 'i', 'em', 'u', 's', 'small', 'sub', 'sup', 'code', 'br', 'p', 'span', 'div'],
  ALLOWED_ATTR: [],
};

/** A diagram may bring settings of its own, but none of these. */
const FIXED_SETTINGS = [
  ...['secure', 'securityLevel', 'startOnLoad', 'maxTextSize', 'suppressErrorRendering', 'maxEdges'],
  ...['dompurifyConfig', 'themeCSS', 'fontFamily', 'altFontFamily'],
];

export function initMermaid(isDark: boolean): void {
  mermaid.initialize({
    startOnLoad: false,
    theme: isDark ? 'dark' : 'default',
    securityLevel: 'strict',
    suppressErrorRendering: true,
    fontFamily: 'system-ui, "PingFang SC", "Microsoft YaHei", "Noto Sans CJK SC", sans-serif',
    dompurifyConfig: LABELS,
    secure: FIXED_SETTINGS,
  });
}

/** The markup of a diagram's drawing. Fails with the words of its parser. */
export async function renderDiagram(id: string, source: string): Promise<string> {
  cleanupMermaidRenderArtifacts(id);
  await mermaid.parse(source);
  const container = createMermaidRenderContainer();
  try {
    const { svg } = await mermaid.render(id, source, container);
    return withOwnSize(svg);
  } finally {
    container.remove();
    cleanupMermaidRenderArtifacts(id);
  }
}

/** Laid out, since texts are measured in it. */
function createMermaidRenderContainer(): HTMLElement {
  const container = document.createElement('div');
  container.setAttribute('data-crubel-mermaid-render-container', 'true');
  container.style.cssText =
    'position: absolute; top: 0; left: 0; width: 100%; visibility: hidden; overflow: hidden; pointer-events: none';
  return document.body.appendChild(container);
}

/** What an earlier drawing of this name may have left on the page. */
function cleanupMermaidRenderArtifacts(id: string): void {
  for (const name of [id, `d${id}`, `i${id}`]) document.getElementById(name)?.remove();
}

/** It comes as wide as the page; as a picture it needs a size. */
function withOwnSize(svg: string): string {
  const [, width, height] = /viewBox="\S+ \S+ (\S+) (\S+)"/.exec(svg) ?? [];
  if (!width || !height) return svg;
  return svg.replace(/^<svg[^>]*>/, tag =>
    tag.replace(/ (?:width|height)="[^"]*"/g, '').replace('<svg', `<svg width="${width}" height="${height}"`),
  );
}

Object.assign(window, { diagrams: { initMermaid, renderDiagram } });
