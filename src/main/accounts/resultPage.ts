/*
 * Builds the HTML page shown after a sign-in as one string, with styles inline and colours for
 * light and dark. Only the message is escaped; title, heading and the additional HTML are inserted
 * as they are, so callers must pass text that is already valid markup.
 */
import { escapeHtml } from '@shared/escapeHtml';

interface ResultPage {
  language: 'zh-CN' | 'en';
  title: string;
  heading: string;
  /**
   * Changes just the colour of the heading: green or red.
   */
  isSuccess: boolean;
  message: string;
  /** HTML below the message. */
  more?: string;
}

/** The page that the browser shows after a sign-in. */
export const resultPage = ({ language, title, heading, isSuccess, message, more = '' }: ResultPage) => `<!doctype html>
<html lang="${language}">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${title}</title>
<style>
:root { color-scheme: light dark; font-family: system-ui, sans-serif }
body { min-height: 100vh; margin: 0; display: grid; place-items: center; background: light-dark(#f8f9fb, #0f1117) }
main { max-width: 24rem; padding: 2rem; border-radius: 1rem; text-align: center; background: light-dark(#fff, #1a1d26) }
h1 { font-size: 1.25rem; color: ${isSuccess ? 'light-dark(#15803d, #4ade80)' : 'light-dark(#b91c1c, #f87171)'} }
.hint { font-size: .875rem; opacity: .7 }
</style>
</head>
<body><main><h1>${heading}</h1><p>${escapeHtml(message)}</p>${more}</main></body>
</html>`;
