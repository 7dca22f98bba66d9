/*
 * Shows a removable chip for each kit selected in a draft, joining the draft's kit ids with the
 * marketplace list from the store.
 */
import { resolveLocalizedText, t } from '@window/services/i18n';
import { coworkSlice } from '@window/state/cowork';
import { store, useAppSelector } from '@window/state/store';
import { KitsIcon } from '@window/widgets';
import { ModeChip } from '../controls/ModeChips';

/** The kits that are selected for the next turn. A click removes one. */
export function ActiveKitBadge({ draftKey }: { draftKey: string }) {
  // The empty fallback stands outside the selector, which would otherwise return a new array each
  // time.
  const kitIds = useAppSelector(({ cowork }) => cowork.draftKitIds[draftKey]) ?? [];
  const kits = useAppSelector(({ kit }) => kit.marketplaceKits);
  const keep = (kept: string[]) => store.dispatch(coworkSlice.actions.setDraftKitIds({ draftKey, kitIds: kept }));
  // An id without a marketplace kit gets no chip, but stays in the draft when another kit is
  // removed.
  return kitIds
    .flatMap(id => kits.find(kit => kit.id === id) ?? [])
    .map(({ id, name }) => (
      <ModeChip
        key={id}
        icon={<KitsIcon className="size-4 shrink-0" />}
        closeLabel={t('clearKit')}
        onClose={() => keep(kitIds.filter(other => other !== id))}
      >
        {(name && resolveLocalizedText(name)) || id}
      </ModeChip>
    ));
}
