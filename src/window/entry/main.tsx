import { createRoot } from 'react-dom/client';
import '../styles/window.css';
import { installThemeStyles } from '../services/theme/page';
import { ensureWebConsoleBridge } from './ensureWebConsoleBridge';
import { StartFailure } from './StartFailure';

const container = document.getElementById('root');
if (!container) throw new Error('Failed to find the root element');

installThemeStyles();
bootstrap(container);

async function bootstrap(container: HTMLElement): Promise<void> {
  try {
    await ensureWebConsoleBridge();
    // A chunk of its own: its services look for the bridge as soon as they are loaded.
    const { renderApp } = await import('./renderApp');
    renderApp(container);
  } catch (error) {
    console.error('Failed to render the app:', error);
    createRoot(container).render(<StartFailure error={error} />);
  }
}
