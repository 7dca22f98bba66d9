import { skin } from '@shared/skins/bridge';
import { appUpdate } from '@shared/updates/bridge';
import type { MainBridge } from '../bridge';

/** Answers for services that don't exist yet. */

export function registerNeutralAnswers({ answer }: MainBridge) {
  answer(skin.getActive, () => null);
  answer(skin.list, () => []);
  answer(appUpdate.getState, () => ({ status: 'idle' }));
}
