import { StrictMode } from 'react';
import { Provider } from 'react-redux';
import { App } from '../screens/frame/App';
import { store } from '../state/store';

export function Application() {
  return (
    <StrictMode>
      <Provider store={store}>
        <App />
      </Provider>
    </StrictMode>
  );
}
