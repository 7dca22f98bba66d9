/*
 * Draws one kit as a list item whose state comes entirely from its props. Whether the kit's id is
 * among the installed ones decides between the uninstall and use buttons and the install button. A
 * running operation disables these buttons and shows a spinner, while the card itself can still be
 * opened.
 */
import type { InstalledKits, MarketplaceKit } from '@shared/kits/records';
import { resolveLocalizedText, t } from '@window/services/i18n';
import { Button, IconButton, Spinner } from '@window/widgets';
import { Download, Trash2 } from 'lucide-react';
import { KitIcon } from './KitIcon';
import { getKitUpdateInfo } from './updates';
import { type KitOperation, nameOf } from './useKitActions';

interface KitCardProps {
  kit: MarketplaceKit;
  installedKits: InstalledKits;
  /** Not needed where only installed kits stand. */
  showsInstalled: boolean;
  /**
   * Set while this very kit is being installed or uninstalled. Another kit's operation does not
   * disable this card.
   */
  operation?: KitOperation;
  onOpen(): void;
  onInstall(): void;
  onUninstall(): void;
  onUse(): void;
}

export function KitCard(props: KitCardProps) {
  const { kit, installedKits, showsInstalled, operation, onOpen, onInstall, onUninstall, onUse } = props;
  const isInstalled = kit.id in installedKits;
  // Takes the catalogue's list first, then the record of the installed kit, then 0. An empty list
  // in the catalogue counts as 0 and does not fall through to the record.
  const skillCount = kit.skills?.list?.length ?? installedKits[kit.id]?.skills?.skillIds.length ?? 0;
  // Missing facts become falsy values and are filtered out, so no separator stands alone. A kit
  // with only version 1.2.0 and no skills gives just "v1.2.0".
  const facts = [
    showsInstalled && isInstalled && t('kitInstalled'),
    kit.author && t('kitOfficial'),
    kit.version && `v${kit.version}`,
    skillCount > 0 && t('kitSkillCount', { count: skillCount }),
  ].filter(Boolean);
  // The title button's invisible area stretches to the nearest positioned ancestor, so the item
  // has to stay relative; otherwise the area would spread beyond the card. The column of buttons
  // is relative too and comes later, which puts it on top and keeps its clicks from opening the
  // kit.
  return (
    <li className="relative flex gap-3 rounded-lg border bg-surface-raised p-3.5 transition-colors hover:bg-surface-hover">
      <KitIcon icon={kit.icon} />
      <div className="flex min-w-0 flex-1 flex-col gap-1">
        {/* Its area covers the card; the other buttons lie above it. */}
        <button type="button" onClick={onOpen} className="truncate text-left font-medium after:absolute after:inset-0">
          {nameOf(kit)}
        </button>
        {kit.description && (
          <p className="line-clamp-2 text-text-secondary wrap-anywhere">{resolveLocalizedText(kit.description)}</p>
        )}
        <p className="mt-auto truncate text-small text-text-muted">
          {facts.join(' · ')}
          {getKitUpdateInfo(kit, installedKits) && (
            <span className="text-primary"> · {t('kitReinstallRequiredBadge')}</span>
          )}
        </p>
      </div>
      <div className="relative flex shrink-0 items-start gap-1 self-start">
        {isInstalled ? (
          <>
            <IconButton label={t('kitUninstall')} size="small" disabled={!!operation} onClick={onUninstall}>
              {operation === 'uninstall' ? <Spinner /> : <Trash2 size={15} />}
            </IconButton>
            <Button size="small" disabled={!!operation} onClick={onUse}>
              {t('kitUse')}
            </Button>
          </>
        ) : (
          <Button
            size="small"
            disabled={!!operation}
            icon={operation ? <Spinner /> : <Download size={14} />}
            onClick={onInstall}
          >
            {t(operation ? 'kitInstalling' : 'kitInstall')}
          </Button>
        )}
      </div>
    </li>
  );
}
