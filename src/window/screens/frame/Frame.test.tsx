// @vitest-environment happy-dom
import { ShortcutAction } from '@shared/app/shortcuts';
import { installTestBridge } from '@support/windowBridge';
import { configService } from '@window/services/config/configService';
import { i18nService } from '@window/services/i18n';
import { store } from '@window/state/store';
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { Provider } from 'react-redux';
import { expect, test, vi } from 'vitest';
import { Frame } from './Frame';
import { MainTopBar } from './MainTopBar';
import { MAIN_VIEWS } from './views';

// React's act expects this flag and warns without it.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);

/**
 * The exclamation mark only quiets the type check. A missing element still comes back as null,
 * which the first expectation of the test uses.
 */
const find = <E extends HTMLElement = HTMLElement>(selector: string) => document.querySelector<E>(selector)!;
const press = (text: string) =>
  act(async () => [...document.querySelectorAll('button')].find(({ textContent }) => textContent === text)!.click());

/**
 * The input is uncontrolled: what is typed lives in its DOM node and would be lost if the view
 * were unmounted.
 */
const TestView = () => (
  <>
    <MainTopBar title="Test" />
    <input id="test" />
  </>
);

test('a view joins by one line, and keeps what was typed while another one is shown', async () => {
  for (const name of ['log', 'warn', 'error'] as const) vi.spyOn(console, name).mockImplementation(() => {});
  // The shortcut has to be in the stored configuration before init loads it.
  installTestBridge({}, { app_config: { language: 'en', shortcuts: { openKits: 'Alt+K' } } });
  await configService.init();
  i18nService.setLanguage('en', { persist: false });
  const sidebar = { label: 'search', icon: null, order: 10 } as const;
  // The array is shared by the whole module, so the removed views are kept to be put back at the
  // end. Only the first one stays beside the test view.
  const others = MAIN_VIEWS.splice(1);
  MAIN_VIEWS.push({ key: 'test', Screen: TestView, shortcut: ShortcutAction.OpenKits, sidebar });

  const root = createRoot(document.body.appendChild(document.createElement('div')));
  const settings = { request: undefined, show: vi.fn(), leave: vi.fn(), close: vi.fn() };
  await act(async () =>
    root.render(
      <Provider store={store}>
        <Frame hasAgreedToPrivacy settings={settings} />
      </Provider>,
    ),
  );
  // A view that was never opened is not merely hidden but absent.
  expect(find('#test')).toBeNull();
  await press('Search');
  expect(find('[aria-current="page"]').textContent).toBe('Search');
  expect(store.getState().frame.mainView).toBe('test');
  const field = find<HTMLInputElement>('#test');
  field.value = 'typed';

  await press('New task');
  expect(field.closest('[hidden]')).not.toBeNull();
  await act(async () =>
    document.dispatchEvent(new KeyboardEvent('keydown', { key: 'k', altKey: true, cancelable: true })),
  );
  // Compares the node itself, since an equal but new input would have lost its text.
  expect(find('#test')).toBe(field);
  expect(field.closest('[hidden]')).toBeNull();
  await act(async () => root.unmount());
  // Takes out the test view at index 1 and puts the former ones in its place.
  MAIN_VIEWS.splice(1, 1, ...others);
  vi.restoreAllMocks();
});
