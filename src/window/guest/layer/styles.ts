export const LAYER_ATTRIBUTE = 'data-crubel-browser-annotations';

export const MARKER_SIZE = 26;
export const CARD_WIDTH = 352;

/** Resets what the page's styles would change, then draws the layer. */
export const LAYER_STYLES = `
  :host {
    all: initial !important;
    position: fixed !important;
    inset: 0 !important;
    z-index: 2147483647 !important;
    display: block !important;
    width: auto !important;
    height: auto !important;
    overflow: visible !important;
    pointer-events: none !important;
    color-scheme: dark !important;
  }
  * { box-sizing: border-box; font: 13px/1.4 system-ui, sans-serif; letter-spacing: normal; }
  [hidden] { display: none !important; }

  .highlight {
    position: fixed; left: 0; top: 0;
    border: 2px solid #3b82f6; border-radius: 3px; background: rgb(59 130 246 / 0.12);
  }
  .marker {
    position: fixed; left: 0; top: 0; width: ${MARKER_SIZE}px; height: ${MARKER_SIZE}px; padding: 0;
    display: grid; place-items: center;
    border: 2px solid #fff; border-radius: 50%; background: #2563eb; color: #fff;
    font-size: 12px; font-weight: 600; box-shadow: 0 1px 4px rgb(0 0 0 / 0.35);
  }
  button.marker { pointer-events: auto; cursor: pointer; }
  button.marker:hover { background: #1d4ed8; }

  .editor {
    position: fixed; left: 0; top: 0; width: min(${CARD_WIDTH}px, 100vw - 16px);
    max-height: min(380px, 100vh - 16px);
    display: flex; flex-direction: column; gap: 8px; padding: 8px;
    border: 1px solid #3f3f46; border-radius: 14px; background: #18181b; color: #f4f4f5;
    box-shadow: 0 12px 32px rgb(0 0 0 / 0.4);
    pointer-events: auto;
  }
  .top { display: flex; align-items: center; gap: 6px; }
  .comment {
    flex: 1; min-width: 0; min-height: 34px; max-height: 92px; resize: none; field-sizing: content;
    padding: 7px 4px; border: 0; outline: 0; background: none; color: inherit;
  }
  .comment::placeholder { color: #a1a1aa; }

  button { color: inherit; cursor: pointer; }
  button:disabled { opacity: 0.4; cursor: default; }
  button:focus-visible, input:focus-visible, select:focus-visible { outline: 2px solid #60a5fa; outline-offset: 1px; }
  .icon {
    flex: none; width: 30px; height: 30px; padding: 7px; border: 0; border-radius: 50%; background: none;
  }
  .icon:hover:enabled, .icon[aria-expanded="true"] { background: #3f3f46; }
  .icon svg { display: block; width: 16px; height: 16px; fill: none; stroke: currentColor; stroke-width: 2;
    stroke-linecap: round; stroke-linejoin: round; }
  .confirm { background: #2563eb; color: #fff; }
  .confirm:hover:enabled { background: #1d4ed8; }

  .bottom { display: flex; align-items: center; gap: 6px; }
  .bottom .space { flex: 1; }
  .text-button { height: 30px; padding: 0 12px; border: 0; border-radius: 8px; background: #3f3f46; }
  .text-button:hover:enabled { background: #52525b; }
  .text-button.save { background: #2563eb; color: #fff; }
  .text-button.save:hover:enabled { background: #1d4ed8; }

  .properties {
    min-height: 0; max-height: min(272px, 100vh - 124px); overflow-y: auto; scrollbar-width: thin;
    padding: 8px 4px 0; border-top: 1px solid #3f3f46;
  }
  .title { margin: 0 0 8px; color: #a1a1aa; font-family: ui-monospace, monospace; font-size: 12px; }
  .rows { display: grid; grid-template-columns: 104px 1fr; align-items: center; gap: 6px 8px; }
  .rows > span { color: #d4d4d8; overflow-wrap: anywhere; }
  .fields { display: flex; gap: 4px; min-width: 0; }
  .field {
    flex: 1; min-width: 0; height: 28px; display: flex; align-items: center; padding: 0 6px;
    border: 1px solid #3f3f46; border-radius: 7px; background: #27272a;
  }
  .field:focus-within { border-color: #60a5fa; }
  .field input { flex: 1; min-width: 0; width: 0; padding: 0; border: 0; outline: 0; background: none; color: inherit; }
  .field input:disabled { color: #71717a; }
  .field i { color: #71717a; font-size: 11px; font-style: normal; }
  .field input[type="color"] { flex: none; width: 18px; height: 18px; margin-right: 6px; cursor: pointer; }
  .field input[type="color"]::-webkit-color-swatch-wrapper { padding: 0; }
  .field input[type="color"]::-webkit-color-swatch { border: 1px solid #52525b; border-radius: 4px; }
  select { width: 100%; height: 28px; padding: 0 4px; border: 1px solid #3f3f46; border-radius: 7px;
    background: #27272a; color: inherit; }
`;
