/*
 * Renders the page for MCP servers: installed items, the marketplace and the user's own servers,
 * all narrowed by one search text. The lists are derived anew on each render from the servers and
 * the registry, so only the tab, filters and open dialogs are kept as state. Cards set the open
 * form or the pending deletion, and the dialogs then hand the work to useActions. An operation
 * that reports failure leaves its dialog open.
 */
import type { McpServerRecord } from '@shared/mcp/records';
import { t } from '@window/services/i18n';
import {
  ALL_CATEGORIES,
  buildInstalledMcpItems,
  getRegistryAnalyticsParams,
  type InstalledMcpItem,
  isQichachaRegistryEntry,
  type McpRegistryEntry,
  mcpCategories,
} from '@window/services/mcp';
import type { TextKey } from '@window/texts';
import { Button, ConfirmDialog, FilterChips, TabList, TextInput, useFocusSuccessor } from '@window/widgets';
import { Plus } from 'lucide-react';
import { Tabs } from 'radix-ui';
import { type ReactNode, useRef, useState } from 'react';
import { CatalogueCard, ItemCard } from './cards';
import { describeEntry } from './describe';
import { McpServerFormModal } from './form/McpServerFormModal';
import { type McpTab, useActions } from './useActions';
import { useCatalogue, useServers } from './useServers';

/**
 * The order here is the order of the tabs on the page.
 */
const TABS: { tab: McpTab; label: TextKey }[] = [
  { tab: 'installed', label: 'mcpTabInstalled' },
  { tab: 'marketplace', label: 'mcpTabMarketplace' },
  { tab: 'custom', label: 'mcpTabCustom' },
];

/** The form in its three uses: for a new server, one from the catalogue, and an existing one. */
interface OpenForm {
  /**
   * Set alone or with entry, it means editing. With entry alone the form adds a catalogue server,
   * and with neither it starts blank.
   */
  server?: McpServerRecord;
  entry?: McpRegistryEntry;
}

/**
 * A group whose registry entry is not found goes by its registry id.
 */
const nameOf = (item: InstalledMcpItem) =>
  item.kind === 'server' ? item.server.name : (item.registryEntry?.name ?? item.registryId);
/**
 * The texts that the search looks through. For a group they include the names and descriptions of
 * its servers, so a hit on one server keeps the whole group.
 */
const textsOf = (item: InstalledMcpItem) => {
  const servers = item.kind === 'server' ? [item.server] : item.servers;
  return [nameOf(item), ...servers.flatMap(({ name, description }) => [name, description])];
};

export function McpManager() {
  const servers = useServers();
  const { registry, isUnavailable } = useCatalogue();
  const [tab, setTab] = useState<McpTab>('installed');
  const [category, setCategory] = useState(ALL_CATEGORIES);
  const [search, setSearch] = useState('');
  // Undefined means closed, while an empty object opens the blank form.
  const [form, setForm] = useState<OpenForm>();
  const [pendingDelete, setPendingDelete] = useState<InstalledMcpItem>();
  // Guards the confirm dialog while a removal is running.
  const [isDeleting, setIsDeleting] = useState(false);
  const actions = useActions(tab, registry);
  const pageRef = useRef<HTMLDivElement>(null);
  // A deleted server takes the focus with it.
  useFocusSuccessor(pageRef, [servers.length, pendingDelete]);

  // An empty search matches each item, because every string includes the empty string. Surrounding
  // spaces and case are ignored: " Git " finds "github".
  const wanted = search.trim().toLowerCase();
  const matches = (texts: string[]) => texts.some(text => text.toLowerCase().includes(wanted));
  const items = buildInstalledMcpItems(servers, registry).filter(item => matches(textsOf(item)));
  // Narrows the items already searched to single servers without a registry id. Groups never
  // appear here.
  const ownItems = items.filter(item => item.kind === 'server' && !item.server.registryId);
  // Both conditions must hold, so a search stays within the chosen category.
  const catalogue = registry.filter(
    entry =>
      (category === ALL_CATEGORIES || entry.category === category) && matches([entry.name, describeEntry(entry)]),
  );
  // Number of items in the open tab after filtering, for the analytics report below.
  const shownCount = { installed: items, marketplace: catalogue, custom: ownItems }[tab].length;

  const chooseCategory = (targetCategory: string) => {
    // Reported before the state changes, so resultCount belongs to the category being left.
    actions.report('category_change', { activeCategory: category, targetCategory, resultCount: catalogue.length });
    setCategory(targetCategory);
  };
  const changeSearch = (text: string) => {
    // Still the length of the previous search, as the new text is not in the state yet. Clearing "
    // git " reports 3, because wanted is trimmed.
    const searchKeywordLength = wanted.length;
    // Reports only the step from some text to none, not each keystroke.
    if (!text && search) {
      actions.report('clear_search', { activeCategory: category, searchKeywordLength, resultCount: shownCount });
    }
    setSearch(text);
  };
  // Most entries open the form with their defaults. Those that the check picks out connect
  // directly, and a click is then ignored while another connection is running. The opening is
  // reported in either case.
  const install = (entry: McpRegistryEntry) => {
    actions.report('marketplace_install_open', { activeCategory: category, ...getRegistryAnalyticsParams(entry) });
    if (!isQichachaRegistryEntry(entry)) setForm({ entry });
    else if (!actions.connecting) void actions.connect(entry);
  };
  const closeForm = () => {
    // The server is tested first, because editing a server from the catalogue sets both fields.
    // Testing the entry first would report that edit as an installation.
    const { server, entry } = form ?? {};
    if (server) actions.report('form_close', { mode: 'edit', ...actions.serverFields(server) });
    else if (entry) actions.report('form_close', { mode: 'marketplace_install', ...getRegistryAnalyticsParams(entry) });
    else actions.report('form_close', { mode: 'create' });
    setForm(undefined);
  };
  // Closes the form only if the work gave no error text. The text is handed back so that the
  // dialog can show it and keep what the user typed. A successful save thus also goes through
  // closeForm and reports form_close.
  const closeAfter = async (work: Promise<string | undefined>) => {
    const failure = await work;
    if (!failure) closeForm();
    return failure;
  };
  const confirmDelete = async (item: InstalledMcpItem) => {
    // A second confirmation during the removal does nothing.
    if (isDeleting) return;
    setIsDeleting(true);
    // If the removal does not succeed, the dialog stays open and the user can confirm again or
    // cancel.
    if (await actions.remove(item)) setPendingDelete(undefined);
    setIsDeleting(false);
  };
  const cancelDelete = (item: InstalledMcpItem) => {
    // Once the removal has started it can't be cancelled, so the dialog stays until the outcome is
    // known.
    if (isDeleting) return;
    actions.cancelDelete(item);
    setPendingDelete(undefined);
  };

  // Shared by the installed and custom tabs. The key joins kind and id, which keeps a server and a
  // group apart even if their ids are equal. Editing also looks up the registry entry by the
  // server's registryId; for a user's own server none is found and the form gets only the server.
  const cards = (shown: InstalledMcpItem[]) => (
    <CardGrid>
      {shown.map(item => (
        <ItemCard
          key={`${item.kind} ${item.id}`}
          item={item}
          onEdit={server => setForm({ server, entry: registry.find(({ id }) => id === server.registryId) })}
          onDelete={item => {
            actions.askToDelete(item);
            setPendingDelete(item);
          }}
          onToggle={actions.toggle}
          onRetry={actions.retry}
        />
      ))}
    </CardGrid>
  );
  const addButton = (
    <Button look="primary" icon={<Plus size={15} />} onClick={() => setForm({})}>
      {t('addMcpServer')}
    </Button>
  );

  // The form and the confirm dialog are mounted only while their state is set, so each opening
  // starts with fresh inner state. The error line stands above the tab contents and therefore
  // shows whichever tab is open. In the marketplace an entry counts as added as soon as one server
  // carries its id as registryId.
  return (
    <Tabs.Root
      value={tab}
      onValueChange={value => setTab(value as McpTab)}
      ref={pageRef}
      tabIndex={-1}
      className="mx-auto flex max-w-5xl flex-col gap-4 px-6 py-5 outline-none"
    >
      <div className="flex items-center justify-between gap-3">
        <p className="text-text-secondary">{t('mcpIntro')}</p>
        {addButton}
      </div>
      <div className="flex flex-wrap items-center justify-between gap-x-4 gap-y-2 border-b">
        <TabList label={t('mcpServers')} tabs={TABS.map(({ tab, label }) => ({ value: tab, label: t(label) }))} />
        <div className="w-56 pb-1.5">
          <TextInput
            type="search"
            aria-label={t('mcpSearch')}
            placeholder={t('mcpSearch')}
            value={search}
            onChange={event => changeSearch(event.target.value)}
          />
        </div>
      </div>
      {actions.error && (
        <p role="alert" className="text-danger wrap-anywhere">
          {actions.error}
        </p>
      )}

      <Tabs.Content value="installed" tabIndex={-1}>
        {items.length > 0 ? (
          cards(items)
        ) : (
          <Empty isSearch={wanted !== ''} hint={t('mcpEmptyHint')}>
            <Button onClick={() => setTab('marketplace')}>{t('mcpOpenMarketplace')}</Button>
          </Empty>
        )}
      </Tabs.Content>
      <Tabs.Content value="marketplace" tabIndex={-1} className="flex flex-col gap-4">
        <Categories registry={registry} value={category} onChange={chooseCategory} />
        {isUnavailable && <p className="text-small text-text-muted">{t('mcpMarketplaceUnavailable')}</p>}
        {catalogue.length === 0 && <Empty isSearch />}
        <CardGrid>
          {catalogue.map(entry => (
            <CatalogueCard
              key={entry.id}
              entry={entry}
              isAdded={servers.some(({ registryId }) => registryId === entry.id)}
              isConnecting={actions.connecting === entry.id}
              onInstall={() => install(entry)}
            />
          ))}
        </CardGrid>
      </Tabs.Content>
      <Tabs.Content value="custom" tabIndex={-1}>
        {ownItems.length > 0 ? (
          cards(ownItems)
        ) : (
          <Empty isSearch={wanted !== ''} hint={t('mcpCustomEmptyHint')}>
            <Button onClick={() => setForm({})}>{t('addMcpServer')}</Button>
          </Empty>
        )}
      </Tabs.Content>

      {form && (
        <McpServerFormModal
          {...form}
          existingNames={servers.map(({ name }) => name)}
          onSave={input => closeAfter(actions.save(input, form.server, form.entry))}
          onImportJson={imported => closeAfter(actions.importJson(imported))}
          onClose={closeForm}
        />
      )}
      {pendingDelete && (
        <ConfirmDialog
          title={t('mcpDeleteTitle', { name: nameOf(pendingDelete) })}
          message={t('mcpDeleteMessage')}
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
 * Columns are at least 20rem wide and share the remaining space. The inner min() lets a single
 * column shrink in a narrower container instead of overflowing. With a gap of 0.75rem, 50rem holds
 * two columns, since three would need 61.5rem.
 */
const CardGrid = ({ children }: { children: ReactNode }) => (
  <ul className="grid grid-cols-[repeat(auto-fill,minmax(min(20rem,100%),1fr))] gap-3">{children}</ul>
);

/**
 * During a search only the "no match" text appears. The hint and the button are for a list that is
 * empty without a filter.
 */
function Empty({ isSearch, hint, children }: { isSearch: boolean; hint?: string; children?: ReactNode }) {
  return (
    <div className="flex flex-col items-center gap-2 py-14 text-center text-text-muted">
      <p className="font-medium text-text-secondary">{t(isSearch ? 'mcpNoMatch' : 'mcpEmpty')}</p>
      {!isSearch && hint && <p>{hint}</p>}
      {!isSearch && <div className="mt-2">{children}</div>}
    </div>
  );
}

interface CategoriesProps {
  registry: readonly McpRegistryEntry[];
  value: string;
  onChange(category: string): void;
}

/** Only categories that hold something. */
function Categories({ registry, value, onChange }: CategoriesProps) {
  // Looks at the whole registry and not at the search result, so chips don't vanish while the user
  // types. The chip for all categories stays even if the registry is empty.
  const filled = mcpCategories.filter(
    ({ id }) => id === ALL_CATEGORIES || registry.some(({ category }) => category === id),
  );
  return (
    <FilterChips
      label={t('mcpCategories')}
      options={filled.map(({ id, label }) => ({ value: id, label: t(label) }))}
      value={value}
      onChange={onChange}
    />
  );
}
