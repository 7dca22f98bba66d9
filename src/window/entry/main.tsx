import { createRoot } from 'react-dom/client';
import '../styles/window.css';
import { installThemeStyles } from '../services/theme/page';
import { ensureWebConsoleBridge } from './ensureWebConsoleBridge';
import { StartFailure } from './StartFailure';

const container = document.getElementById('root');
if (!container) throw new Error('Failed to find the root element');

// React removes the whole page after an uncaught error, so show the failure screen instead.
const root = createRoot(container, { onUncaughtError: showFailure });
installThemeStyles();
bootstrap();

async function bootstrap(): Promise<void> {
  try {
    await ensureWebConsoleBridge();
    // A chunk of its own: its services look for the bridge as soon as they are loaded.
    const { Application } = await import('./Application');
    root.render(<Application />);
  } catch (error) {
    showFailure(error);
  }
}

function showFailure(error: unknown): void {
  console.error('Failed to render the app:', error);
  root.render(<StartFailure error={error} />);
  // The shell blocks the reload keys to protect drafts. There are none on this screen, so allow them here.
  addEventListener('keydown', ({ key, ctrlKey, metaKey }) => {
    if (key === 'F5' || (key.toLowerCase() === 'r' && (ctrlKey || metaKey))) location.reload();
  });
}
