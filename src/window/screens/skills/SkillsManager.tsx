/*
 * The page for managing skills, with one tab for installed skills and one for the marketplace.
 * Both share the search text and a single error message, while installed skills come from the
 * store and are matched to marketplace entries by id. Loading the marketplace and installing or
 * upgrading are left to two hooks that write into the same error state. This component holds which
 * dialog is open, runs switching on and off, deletion and imports, and reports each step to
 * analytics.
 */
import { errorText } from '@shared/errorText';
import type { MarketplaceSkill } from '@shared/skills/marketplace';
import type { SkillRecord } from '@shared/skills/records';
import { resolveLocalizedText, t } from '@window/services/i18n';
import {
  getInstalledSkillAnalyticsParams,
  getMarketplaceSkillAnalyticsParams,
  getSkillName,
  reportSkillAction,
  SKILL_CREATOR_ID,
  skillService,
  useSkillDescriptions,
} from '@window/services/skills';
import { showToast } from '@window/services/windowEvents';
import { useAppSelector } from '@window/state/store';
import { Button, ConfirmDialog, FilterChips, IconButton, Spinner, TabList, useFocusSuccessor } from '@window/widgets';
import { RefreshCw } from 'lucide-react';
import { Tabs } from 'radix-ui';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { AddSkillMenu } from './adding/AddSkillMenu';
import type { ImportTab } from './adding/importLink';
import { LinkImportDialog } from './adding/LinkImportDialog';
import { CardList } from './cards/CardList';
import { InstalledDetail, MarketplaceDetail } from './cards/details';
import { InstalledCard } from './cards/InstalledCard';
import { MarketplaceCard } from './cards/MarketplaceCard';
import { getInstallStatus } from './marketplace/installStatus';
import { ALL_TAGS, useMarketplace } from './marketplace/useMarketplace';
import { SkillSecurityReport } from './review/SkillSecurityReport';
import { SearchField } from './SearchField';
import { type ImportSource, useInstallation } from './useInstallation';

type SkillTab = 'installed' | 'marketplace';

/**
 * Longer than the pause of the search field, so that a search in progress is not reported word by
 * word.
 */
const SEARCH_REPORT_DELAY_MS = 600;

export function SkillsManager({ onCreateByChat }: { onCreateByChat(): void }) {
  const skills = useAppSelector(({ skill }) => skill.skills);
  const describe = useSkillDescriptions();
  const [activeTab, setActiveTab] = useState<SkillTab>('installed');
  // The text as the search field last passed it on, which lags behind what is being typed.
  const [search, setSearch] = useState('');
  /** What the search field was last filled with by the page itself. */
  const [preset, setPreset] = useState({ number: 0, text: '' });
  const [tag, setTag] = useState(ALL_TAGS);
  // One message for the whole page. It appears above the lists, and also in the link import, the
  // marketplace details and the deletion dialog. Opening any of these three clears it first, or an
  // old failure would show up there.
  const [error, setError] = useState<string>();
  const [selected, setSelected] = useState<SkillRecord>();
  const [selectedEntry, setSelectedEntry] = useState<MarketplaceSkill>();
  // While this is set, the confirmation dialog is open for that skill.
  const [pendingDelete, setPendingDelete] = useState<SkillRecord>();
  const [isDeleting, setIsDeleting] = useState(false);
  const [isLinkOpen, setIsLinkOpen] = useState(false);
  const [importTab, setImportTab] = useState<ImportTab>('github');

  // Makes the comparison ignore case and extra spaces: "  PDF   Tools " becomes "pdf tools". An
  // empty search is contained in every text and so matches all skills.
  const wanted = search.trim().replace(/\s+/g, ' ').toLowerCase();
  const market = useMarketplace({ isShown: activeTab === 'marketplace', wanted, tag, setError });
  const installation = useInstallation(activeTab, setError);
  const isUpgrading = !!installation.upgrade;

  const entryOf = ({ id }: SkillRecord) => market.entries.find(entry => entry.id === id);
  const installedOf = ({ id }: MarketplaceSkill) => skills.find(skill => skill.id === id);
  // The line breaks keep a match within one field. The wanted text has only single spaces, so "pdf
  // tools" cannot match a name ending in "pdf" followed by a text that starts with "tools".
  const installed = skills.filter(skill =>
    `${getSkillName(skill)}\n${skill.name}\n${describe(skill)}`.toLowerCase().includes(wanted),
  );
  // Taken from the entries and not from the shown ones, so upgrading all does not depend on what
  // the current search or tag shows.
  const updatable = market.entries.filter(entry => getInstallStatus(entry, installedOf(entry)) === 'update_available');
  // How many results the open tab shows, for the reports.
  const resultCount = (activeTab === 'marketplace' ? market.shown : installed).length;

  const pageRef = useRef<HTMLDivElement>(null);
  // A deleted skill takes the focus with it.
  useFocusSuccessor(pageRef, [skills.length, pendingDelete]);

  // The extra fields come last, so a caller can override the common ones. createByChat relies on
  // this to name the tab it is just switching to.
  const reportInstalled = (actionType: string, skill: SkillRecord, fields = {}) =>
    reportSkillAction(actionType, { activeTab, ...getInstalledSkillAnalyticsParams(skill, entryOf(skill)), ...fields });
  const reportEntry = (actionType: string, entry: MarketplaceSkill, fields = {}) =>
    reportSkillAction(actionType, {
      activeTab,
      ...getMarketplaceSkillAnalyticsParams(entry, installedOf(entry)),
      ...fields,
    });
  // Only the length of the search text is reported, not the text itself.
  const searchFields = { activeTab, activeMarketTag: tag, searchKeywordLength: search.trim().length, resultCount };
  // biome-ignore lint/correctness/useExhaustiveDependencies: reported once typing and results have come to rest
  useEffect(() => {
    if (!wanted) return;
    // Each change of the search, the tab, the tag or the number of results starts the wait again.
    // If results change 400 ms after the search, the report goes out 1000 ms after it, with the
    // final count.
    const timer = setTimeout(() => reportSkillAction('search', searchFields), SEARCH_REPORT_DELAY_MS);
    return () => clearTimeout(timer);
  }, [search, activeTab, tag, market.shown.length, installed.length]);

  const changeSearch = (text: string) => {
    // Reported before the state changes, so the fields still describe the search that is being
    // cleared. Clearing an empty search reports nothing.
    if (!text && search) reportSkillAction('clear_search', searchFields);
    setSearch(text);
  };
  const changeTag = (targetMarketTag: string) => {
    // Collected before the switch: the tag and the count are those of the list the user is
    // leaving.
    const fields = { activeTab, activeMarketTag: tag, targetMarketTag, resultCount: market.shown.length };
    reportSkillAction('market_tag_change', fields);
    setTag(targetMarketTag);
  };

  // Switches a skill on or off. The new value is fixed up front, so the request and both reports
  // agree even if the skill changes meanwhile. Failure arrives here as an exception, unlike in
  // confirmDelete, which checks the answer.
  const toggle = async (skill: SkillRecord) => {
    const targetEnabled = !skill.enabled;
    reportInstalled('toggle_enabled', skill, { targetEnabled });
    try {
      await skillService.setSkillEnabled(skill.id, targetEnabled);
      setError(undefined);
      reportInstalled('toggle_enabled_success', skill, { targetEnabled, result: 'success' });
    } catch (failure) {
      setError(errorText(failure, t('skillUpdateFailed')));
      const outcome = { targetEnabled, result: 'failed', errorCode: 'toggle_failed' };
      reportInstalled('toggle_enabled_failed', skill, outcome);
    }
  };

  // The error has to be cleared because the dialog shows it in place of its question.
  const askToDelete = (skill: SkillRecord) => {
    setError(undefined);
    reportInstalled('delete_confirm_open', skill);
    setPendingDelete(skill);
  };
  const cancelDelete = (skill: SkillRecord) => {
    // A running deletion can no longer be called off, and the dialog has to stay to show a
    // possible failure.
    if (isDeleting) return;
    reportInstalled('delete_confirm_cancel', skill);
    setPendingDelete(undefined);
  };
  // Deletes after confirmation. Further clicks are ignored while a deletion runs. On success the
  // dialog closes, while on failure it stays open with the error as its message, so the user can
  // try again or cancel.
  const confirmDelete = async (skill: SkillRecord) => {
    if (isDeleting) return;
    setIsDeleting(true);
    setError(undefined);
    const answer = await skillService.deleteSkill(skill.id);
    setIsDeleting(false);
    if (answer.success) {
      reportInstalled('delete_success', skill, { result: 'success' });
      return setPendingDelete(undefined);
    }
    // An empty error text falls back to the general message too.
    setError(answer.error || t('skillDeleteFailed'));
    reportInstalled('delete_failed', skill, { result: 'failed', errorCode: 'delete_failed' });
  };

  // Lets the user pick a folder or a zip file and installs it. Links are excluded from the type
  // because they come through the link dialog and importLink.
  const upload = async (importSource: Exclude<ImportSource, 'remote'>) => {
    reportSkillAction(`upload_${importSource}_open`, { activeTab, sourceType: importSource });
    const { dialog } = window.desktopBridge;
    const answer =
      importSource === 'folder'
        ? await dialog.selectDirectory()
        : await dialog.selectFile({ title: t('uploadSkillZip'), filters: [{ name: 'Zip', extensions: ['zip'] }] });
    // Without a chosen path there is nothing to add, and no error is shown.
    if (answer.success && answer.path) await installation.add(answer.path, importSource, importTab);
  };

  const openLinkImport = () => {
    setError(undefined);
    reportSkillAction('remote_import_open', { activeTab, importTab });
    setIsLinkOpen(true);
  };
  // A message about a link on one tab would mislead on the other, so switching clears it.
  const changeImportTab = (chosen: ImportTab) => {
    reportSkillAction('remote_import_open', { importTab: chosen, sourceType: chosen });
    setError(undefined);
    setImportTab(chosen);
  };
  // The page hides its own message while this dialog is open. Without clearing, the dialog's last
  // error would appear on the page after closing.
  const closeLinkImport = () => {
    reportSkillAction('remote_import_close', { importTab, sourceType: 'remote' });
    setError(undefined);
    setIsLinkOpen(false);
  };
  const importLink = async (link: string) => {
    reportSkillAction('remote_import_submit', { importTab, sourceType: 'remote' });
    // The dialog closes only if the skill was added. Otherwise it stays open, where an error can
    // be shown next to the link.
    if (await installation.add(link, 'remote', importTab)) setIsLinkOpen(false);
  };

  // Starts the chat if the creator skill is enabled. If it is installed but disabled, or not
  // installed at all, the user is led to the tab where that can be changed, with the search
  // narrowed to this skill and a message that says why.
  const createByChat = () => {
    const creator = skills.find(({ id }) => id === SKILL_CREATOR_ID);
    reportSkillAction('create_by_chat', { activeTab });
    if (creator?.enabled) return onCreateByChat();
    setActiveTab(creator ? 'installed' : 'marketplace');
    setSearch(SKILL_CREATOR_ID);
    // The search field reads its text only on mount, and this number is its key. Raising it mounts
    // a new field with the text, even if the same text was preset before and the user has since
    // changed it.
    setPreset({ number: preset.number + 1, text: SKILL_CREATOR_ID });
    // The state still holds the old tab during this call, so the new one is passed explicitly.
    if (creator) reportInstalled('create_by_chat_disabled_skill', creator, { activeTab: 'installed' });
    else reportSkillAction('create_by_chat_missing_skill', { activeTab: 'marketplace', skillId: SKILL_CREATOR_ID });
    showToast(t(creator ? 'skillCreatorNotEnabled' : 'skillCreatorNotInstalled'));
  };

  // The properties that a marketplace card and the details dialog have in common. They are worked
  // out on each render, so an open dialog follows an installation although its entry was stored
  // when it was opened.
  const installControl = (entry: MarketplaceSkill) => ({
    entry,
    installed: installedOf(entry),
    installingId: installation.installingId,
    upgradingId: installation.upgrade?.id,
    onInstall: () => installation.install(entry),
    onUpgrade: () => installation.upgradeOne(entry),
  });

  return (
    <Tabs.Root
      value={activeTab}
      onValueChange={value => setActiveTab(value as SkillTab)}
      ref={pageRef}
      tabIndex={-1}
      className="mx-auto flex max-w-5xl flex-col gap-4 px-6 py-5 outline-none"
    >
      <div className="flex items-center justify-between gap-3">
        <p className="text-text-secondary">{t('skillsIntro')}</p>
        <AddSkillMenu
          isAdding={installation.isAdding}
          onOpen={() => reportSkillAction('add_menu_open', { activeTab })}
          onUploadFolder={() => upload('folder')}
          onUploadZip={() => upload('zip')}
          onImportLink={openLinkImport}
          onCreateByChat={createByChat}
        />
      </div>
      <div className="flex flex-wrap items-center justify-between gap-x-4 gap-y-2 border-b">
        <TabList
          label={t('skills')}
          tabs={[
            { value: 'installed', label: t('skillTabInstalled') },
            { value: 'marketplace', label: t('skillTabMarketplace') },
          ]}
        />
        <div className="w-56 pb-1.5">
          <SearchField key={preset.number} initialText={preset.text} onSearch={changeSearch} />
        </div>
      </div>
      {error && !isLinkOpen && (
        <p role="alert" className="text-danger whitespace-pre-line wrap-anywhere">
          {error}
        </p>
      )}
      {installation.upgrade ? (
        <div role="status" className="flex items-center gap-2.5">
          <Spinner />
          <span className="min-w-0 truncate">{t('skillUpgrading', { ...installation.upgrade })}</span>
          {installation.upgrade.total > 1 && (
            <Button size="small" onClick={installation.stopUpgrades}>
              {t('skillUpgradeStop')}
            </Button>
          )}
        </div>
      ) : (
        updatable.length > 1 && (
          <Button className="self-start" onClick={() => installation.upgradeAll(updatable)}>
            {t('skillUpgradeAll', { count: updatable.length })}
          </Button>
        )
      )}

      <Tabs.Content value="installed" tabIndex={-1}>
        {installed.length === 0 && <Empty>{t(wanted ? 'skillsNoMatch' : 'skillsEmpty')}</Empty>}
        <CardList items={installed}>
          {skill => (
            <InstalledCard
              key={skill.id}
              skill={skill}
              description={describe(skill)}
              entry={entryOf(skill)}
              isUpgrading={isUpgrading}
              onOpen={() => {
                // The count tells from how many results the skill was picked.
                reportInstalled('open_installed_detail', skill, { resultCount });
                setSelected(skill);
              }}
              onToggle={() => toggle(skill)}
              onDelete={() => askToDelete(skill)}
              onUpgrade={installation.upgradeOne}
            />
          )}
        </CardList>
      </Tabs.Content>

      <Tabs.Content value="marketplace" tabIndex={-1} className="flex flex-col gap-4">
        {market.entries.length > 0 && (
          <div className="flex items-start justify-between gap-3">
            <FilterChips
              label={t('skillTags')}
              options={[
                { value: ALL_TAGS, label: t('skillTagAll') },
                ...market.tags.map(each => ({ value: each.id, label: resolveLocalizedText(each) })),
              ]}
              value={tag}
              onChange={changeTag}
            />
            <IconButton label={t('skillsRefresh')} size="small" onClick={market.refresh}>
              {market.isLoading ? <Spinner /> : <RefreshCw size={15} />}
            </IconButton>
          </div>
        )}
        <CardList items={market.shown}>
          {entry => (
            <MarketplaceCard
              key={`${entry.source?.from ?? 'marketplace'}:${entry.source?.url || entry.id}`}
              {...installControl(entry)}
              onOpen={() => {
                reportEntry('open_marketplace_detail', entry, { activeMarketTag: tag, resultCount });
                // The details show the shared error, so one from an earlier action must not carry
                // over.
                setError(undefined);
                setSelectedEntry(entry);
              }}
            />
          )}
        </CardList>
        {market.isSearching || (market.isLoading && market.entries.length === 0) ? (
          <Empty>
            <Spinner />
          </Empty>
        ) : market.shown.length > 0 ? null : market.entries.length === 0 ? (
          <Empty>
            {t('skillsUnavailable')}
            <Button onClick={market.refresh}>{t('tryAgain')}</Button>
          </Empty>
        ) : (
          <Empty>{t('skillsNoMatch')}</Empty>
        )}
        {market.hasMore && (
          <Button className="self-center" icon={market.isLoadingMore && <Spinner />} onClick={market.loadMore}>
            {t('skillsLoadMore')}
          </Button>
        )}
      </Tabs.Content>

      {selected && (
        <InstalledDetail
          skill={selected}
          description={describe(selected)}
          entry={entryOf(selected)}
          onClose={() => {
            reportInstalled('close_installed_detail', selected);
            setSelected(undefined);
          }}
        />
      )}
      {selectedEntry && (
        <MarketplaceDetail
          {...installControl(selectedEntry)}
          error={error}
          onClose={() => {
            reportEntry('close_marketplace_detail', selectedEntry);
            setSelectedEntry(undefined);
          }}
        />
      )}
      {isLinkOpen && (
        <LinkImportDialog
          tab={importTab}
          onTabChange={changeImportTab}
          isAdding={installation.isAdding}
          error={error}
          setError={setError}
          onSubmit={importLink}
          onClose={closeLinkImport}
        />
      )}
      {installation.review && (
        <SkillSecurityReport
          report={installation.review.report}
          isDeciding={installation.isDeciding}
          onDecide={installation.decide}
        />
      )}
      {pendingDelete && (
        <ConfirmDialog
          title={t('skillDeleteTitle', { name: pendingDelete.name })}
          message={error ?? t('skillDeleteMessage')}
          confirmLabel={t('delete')}
          isDangerous
          onConfirm={() => confirmDelete(pendingDelete)}
          onCancel={() => cancelDelete(pendingDelete)}
        />
      )}
    </Tabs.Root>
  );
}

/**
 * Stands in for a list without cards, whether it holds a text, a spinner or a button to try again.
 */
const Empty = ({ children }: { children: ReactNode }) => (
  <div className="flex flex-col items-center gap-3 py-14 text-text-muted">{children}</div>
);
