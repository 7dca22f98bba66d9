// The page's theme defines the variables. The fallbacks are for pages without one.
export const STYLE = `
:host {
  all: initial;
  --surface: var(--crubel-surface-raised, light-dark(#ffffff, #1a1d27));
  --field: var(--crubel-background, light-dark(#f8f9fb, #0f1117));
  --hover: var(--crubel-surface-hover, light-dark(#eef0f5, #262a37));
  --border: var(--crubel-border, light-dark(#dfe2ea, #313646));
  --text: var(--crubel-text-primary, light-dark(#1b1f2a, #e8eaf0));
  --quiet: var(--crubel-text-secondary, light-dark(#555d70, #a3abbd));
  --accent: var(--crubel-primary, light-dark(#2457d6, #7ea2ff));
  --on-accent: var(--crubel-primary-foreground, light-dark(#ffffff, #0f1117));
  --danger: var(--crubel-danger, light-dark(#c02b37, #ff8089));
  --warning: var(--crubel-warning, light-dark(#9a6200, #f2b84b));
  --focus: var(--crubel-focus, var(--accent));
}
dialog {
  box-sizing: border-box; padding: 0; border: 1px solid var(--border); border-radius: 14px;
  color: var(--text); background: var(--surface); box-shadow: 0 18px 60px rgb(0 0 0 / 0.32);
  font: 14px/22px system-ui, -apple-system, "Segoe UI", "Noto Sans", "Noto Sans CJK SC", sans-serif;
}
dialog::backdrop { background: rgb(8 10 16 / 0.42) }
h1 { font-size: 16px; line-height: 24px; font-weight: 600; margin: 0 }
button, input, select { font: inherit; color: inherit; box-sizing: border-box }
button { border: 1px solid var(--border); border-radius: 8px; padding: 5px 14px; background: transparent; cursor: default }
button:hover:not(:disabled) { background: var(--hover) }
button:disabled { opacity: 0.5 }
button.main { color: var(--on-accent); background: var(--accent); border-color: transparent }
button.main:hover:not(:disabled) { background: color-mix(in srgb, var(--accent) 88%, var(--text)) }
:focus-visible { outline: 2px solid var(--focus); outline-offset: 1px }
input, select { border: 1px solid var(--border); border-radius: 8px; padding: 5px 10px; background: var(--field); min-width: 0 }
input[type=checkbox] { accent-color: var(--accent); margin: 0 }
footer { display: flex; gap: 8px; justify-content: flex-end; align-items: center }

.message { width: min(440px, 90vw); padding: 22px }
.message .row { display: flex; gap: 14px }
.message .icon { flex: none; width: 28px; height: 28px; border-radius: 50%; display: grid; place-items: center;
  font-weight: 700; color: var(--surface); background: var(--accent) }
.message .icon.warning { background: var(--warning) }
.message .icon.error { background: var(--danger) }
.message p { margin: 4px 0 0; color: var(--quiet); white-space: pre-wrap; overflow-wrap: anywhere; max-height: 50vh;
  overflow: auto; user-select: text }
.message p.alone { color: var(--text); margin: 3px 0 0 }
.message footer { margin-top: 20px }

.files { width: min(780px, 94vw); height: min(560px, 90vh) }
.files form { height: 100%; display: grid; grid-template: auto auto 1fr auto auto / 164px 1fr; }
.files h1 { grid-column: 1 / 3; padding: 16px 20px 10px }
.files .bar { grid-column: 1 / 3; display: flex; gap: 8px; padding: 0 20px 12px }
.files .bar input { flex: 1 }
.files .bar button { padding: 5px 10px; white-space: nowrap }
.files nav { padding: 0 8px 8px 12px; overflow: auto; border-top: 1px solid var(--border) }
.files nav button { display: block; width: 100%; text-align: start; border-color: transparent; margin-top: 4px; padding: 4px 8px;
  overflow: hidden; text-overflow: ellipsis; white-space: nowrap }
.files nav button[aria-current=true] { background: var(--hover); font-weight: 600 }
.files [role=listbox] { overflow: auto; padding: 6px; border: 1px solid var(--border); border-width: 1px 0 0 1px }
.files [role=listbox]:focus-visible { outline-width: 1px; outline-offset: -2px }
.files [role=option] { display: grid; grid-template-columns: 20px 1fr 84px 124px; gap: 8px; align-items: center; padding: 3px 8px;
  border-radius: 7px; cursor: default; content-visibility: auto; contain-intrinsic-height: 28px }
.files [role=option]:hover { background: var(--hover) }
.files [role=option][aria-selected=true] { background: color-mix(in srgb, var(--accent) 22%, transparent) }
.files [role=listbox]:focus-visible .current { box-shadow: inset 0 0 0 1px var(--accent) }
.files [role=option] span { overflow: hidden; text-overflow: ellipsis; white-space: nowrap }
.files [role=option] .quiet { color: var(--quiet); font-size: 12px; text-align: end }
.files [role=option] svg { width: 18px; height: 18px; color: var(--quiet) }
.files [role=option] svg.folder { color: var(--accent) }
.files .nothing { color: var(--quiet); text-align: center; padding: 48px 16px }
.files .note { grid-column: 1 / 3; padding: 8px 20px; border-top: 1px solid var(--border); color: var(--danger); overflow-wrap: anywhere }
.files .note:empty { display: none }
.files footer { grid-column: 1 / 3; padding: 12px 20px; border-top: 1px solid var(--border) }
.files footer label { display: flex; gap: 8px; align-items: center; color: var(--quiet) }
.files footer .gap { flex: 1 }
.files footer input.name { flex: 1 }
.files footer select { max-width: 200px }
`;
