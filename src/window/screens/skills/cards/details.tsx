/*
 * Shows the details of a skill in a dialog, in one form for installed skills and another for
 * marketplace entries. Both list their facts as rows of a two-column grid and share the row for
 * the source link. The installed form only informs, and adds the folder and the instructions; the
 * marketplace form also lets the user install or upgrade.
 */
import type { MarketplaceSkill } from '@shared/skills/marketplace';
import type { SkillRecord } from '@shared/skills/records';
import { resolveLocalizedText, t } from '@window/services/i18n';
import { getSkillName } from '@window/services/skills';
import type { TextKey } from '@window/texts';
import { Dialog, FormError } from '@window/widgets';
import type { ReactNode } from 'react';
import { describeVersion } from '../marketplace/installStatus';
import { InstallControl, type InstallControlProps } from './InstallControl';
import { formatDay } from './InstalledCard';

interface InstalledDetailProps {
  skill: SkillRecord;
  description: string;
  /**
   * Supplies the author and the link. Without it, only an official skill gets a source row.
   */
  entry?: MarketplaceSkill;
  onClose(): void;
}

export function InstalledDetail({ skill, description, entry, onClose }: InstalledDetailProps) {
  // The folder shown is skillPath without its last segment, split at either kind of slash:
  // "/skills/pdf/SKILL.md" becomes "/skills/pdf".
  const { isOfficial, version, updatedAt, skillPath, prompt } = skill;
  const source = entry?.source;
  // For an official skill that word replaces the name of the source, while the author still
  // follows if known. An entry from "GitHub" by "Ann" reads "GitHub · Ann".
  const origin = [isOfficial ? t('official') : source?.from, source?.author];
  return (
    <Dialog title={getSkillName(skill)} onClose={onClose} className="w-[36rem]">
      {description && <p className="mb-4 text-text-secondary wrap-anywhere">{description}</p>}
      <dl className="grid grid-cols-[auto_1fr] gap-x-5 gap-y-1.5">
        {(isOfficial || source) && <Row label="skillDetailSource">{origin.filter(Boolean).join(' · ')}</Row>}
        <SourceLink entry={entry} />
        {version && <Row label="skillDetailVersion">{version}</Row>}
        <Row label="skillDetailUpdated">{formatDay(updatedAt)}</Row>
        <Row label="skillDetailFolder">{skillPath.replace(/[\\/][^\\/]*$/, '')}</Row>
      </dl>
      {prompt && (
        <>
          <h3 className="mt-5 mb-2 font-medium">{t('skillDetailInstructions')}</h3>
          <p className="rounded-lg border px-3 py-2 font-mono text-small whitespace-pre-wrap wrap-anywhere select-text">
            {prompt}
          </p>
        </>
      )}
    </Dialog>
  );
}

/**
 * Takes everything InstallControl takes, so the dialog can pass those props on whole. It sets
 * isWide itself, after the spread, and so overrides a value from the caller.
 */
interface MarketplaceDetailProps extends InstallControlProps {
  /** Why the last attempt failed. */
  error?: string;
  onClose(): void;
}

export function MarketplaceDetail({ error, onClose, ...control }: MarketplaceDetailProps) {
  const { entry, installed } = control;
  // The version row shows both versions when an update is available, such as "v1.0 → v1.1", and is
  // left out when the entry has none.
  const { name, description, source } = entry;
  return (
    <Dialog title={name} onClose={onClose} className="w-[32rem]">
      {description && <p className="mb-4 text-text-secondary wrap-anywhere">{resolveLocalizedText(description)}</p>}
      <dl className="mb-5 grid grid-cols-[auto_1fr] gap-x-5 gap-y-1.5">
        {source && <Row label="skillDetailSource">{[source.from, source.author].filter(Boolean).join(' · ')}</Row>}
        <SourceLink entry={entry} />
        {entry.version && <Row label="skillDetailVersion">{describeVersion(entry, installed)}</Row>}
      </dl>
      <InstallControl {...control} isWide />
      <FormError text={error} />
    </Dialog>
  );
}

function SourceLink({ entry }: { entry?: MarketplaceSkill }) {
  const url = entry?.source?.url;
  // Callers render this without checking for an address first. The address is opened through the
  // desktop bridge, so the window stays on its page.
  if (!url) return null;
  return (
    <Row label="URL">
      <button
        type="button"
        onClick={() => void window.desktopBridge.shell.openExternal(url)}
        className="text-left text-primary wrap-anywhere hover:underline"
      >
        {url}
      </button>
    </Row>
  );
}

/**
 * "URL" is the one label that is shown as it stands; the others are text keys. The fragment keeps
 * dt and dd direct children of the dl, which its two grid columns need.
 */
function Row({ label, children }: { label: TextKey | 'URL'; children: ReactNode }) {
  return (
    <>
      <dt className="text-text-muted">{label === 'URL' ? label : t(label)}</dt>
      <dd className="min-w-0 wrap-anywhere">{children}</dd>
    </>
  );
}
