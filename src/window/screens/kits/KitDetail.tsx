/*
 * Shows a kit's description, skills and sample prompts in a dialog, leaving out each section that
 * has no content. A kit that has left the catalogue arrives with little more than an id and a
 * version, so every other field may be missing. Choosing a prompt only reports it; the owner
 * decides whether the kit has to be installed first.
 */
import type { InstalledKits, KitSkill, MarketplaceKit } from '@shared/kits/records';
import { resolveLocalizedText, t } from '@window/services/i18n';
import { Dialog, Tooltip } from '@window/widgets';
import { MessageSquare } from 'lucide-react';
import { getKitUpdateInfo } from './updates';
import { nameOf } from './useKitActions';

interface KitDetailProps {
  kit: MarketplaceKit;
  installedKits: InstalledKits;
  /**
   * Receives the prompt as it was shown, in the current language, and not its position.
   */
  onTryAsking(prompt: string): void;
  onClose(): void;
}

export function KitDetail({ kit, installedKits, onTryAsking, onClose }: KitDetailProps) {
  const { description, skills, tryAsking = [] } = kit;
  // Serves both as the condition for the notice and as the values filled into its text.
  const update = getKitUpdateInfo(kit, installedKits);
  // Prompts without text are dropped, so positions can differ from the kit's own list: of an empty
  // prompt and "B", "B" is first here but second there.
  const prompts = tryAsking.map(resolveLocalizedText).filter(Boolean);
  // The length of the skill list is turned into a boolean, because React would print a bare 0.
  return (
    <Dialog title={nameOf(kit)} onClose={onClose} className="w-[34rem]">
      <div className="flex flex-col gap-4">
        {description && <p className="text-text-secondary">{resolveLocalizedText(description)}</p>}
        {update && <p className="rounded-lg bg-surface px-3 py-2">{t('kitReinstallRequiredDetail', update)}</p>}
        {!!skills?.list?.length && (
          <section className="flex flex-col gap-2">
            <h3 className="font-medium">{t('kitSkills')}</h3>
            <ul className="flex flex-wrap gap-1.5">
              {skills.list.map(skill => (
                <KitSkillPill key={skill.id} {...skill} />
              ))}
            </ul>
          </section>
        )}
        {prompts.length > 0 && (
          <section className="flex flex-col gap-2">
            <h3 className="font-medium">{t('kitTryAsking')}</h3>
            {prompts.map(prompt => (
              <button
                key={prompt}
                type="button"
                onClick={() => onTryAsking(prompt)}
                className="flex items-center gap-2 rounded-lg border px-3 py-2 text-left transition-colors hover:bg-surface-hover"
              >
                <MessageSquare size={15} className="shrink-0 text-text-muted" />
                {prompt}
              </button>
            ))}
          </section>
        )}
      </div>
    </Dialog>
  );
}

function KitSkillPill({ id, name, description }: KitSkill) {
  // Falls back to the id when the name is missing or resolves to nothing. One leading slash is
  // removed, so "/review" is shown as "review".
  const text = ((name && resolveLocalizedText(name)) || id).replace(/^\//, '');
  return (
    <li>
      <Tooltip content={description && resolveLocalizedText(description)} multiline>
        <span className="rounded-full bg-surface-hover px-2.5 py-0.5 text-small">{text}</span>
      </Tooltip>
    </li>
  );
}
