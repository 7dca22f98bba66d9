/*
 * Mounts the app into the given element, inside the store's provider so that its components can
 * reach the state.
 */
import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { Provider } from 'react-redux';
import { App } from '../screens/frame/App';
import { store } from '../state/store';

export function renderApp(container: HTMLElement): void {
  createRoot(container).render(
    <StrictMode>
      <Provider store={store}>
        <App />
      </Provider>
    </StrictMode>,
  );
}
