/*
 * Shows the kits page and turns a pick in KitsManager into state for the home draft. Using a kit
 * starts a new task, trying a prompt raises a window event, and both then store the kit under
 * HOME_DRAFT_KEY.
 */
import { t } from '@window/services/i18n';
import { raiseWindowEvent } from '@window/services/windowEvents';
import { coworkSlice, HOME_DRAFT_KEY } from '@window/state/cowork';
import { store } from '@window/state/store';
import { MainTopBar, useFrame } from '../frame';
import { KitsManager } from './KitsManager';

export function KitsView() {
  const { newTask } = useFrame();
  // The action takes a list, so the single picked kit is wrapped in one.
  const choose = (kitId: string) =>
    store.dispatch(coworkSlice.actions.setDraftKitIds({ draftKey: HOME_DRAFT_KEY, kitIds: [kitId] }));
  return (
    <div data-skin-management-page="true" className="flex min-h-0 flex-1 flex-col">
      <MainTopBar title={t('kits')} />
      <div className="min-h-0 flex-1 overflow-y-auto">
        <KitsManager
          onUseKit={kitId => {
            newTask();
            choose(kitId);
          }}
          onTryAsking={(prompt, kitId) => {
            raiseWindowEvent('app:ask-ai', prompt);
            choose(kitId);
          }}
        />
      </div>
    </div>
  );
}
