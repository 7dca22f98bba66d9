/*
 * Builds the block of a turn's prompt that describes its selected kits. For each id, describeKit
 * joins the catalogue entry with the installed record: name and description come from the
 * catalogue, skills from the catalogue before the installed ids, servers and connectors from the
 * installed record before the catalogue. buildSkillRefs and normalizeIntegrationRefs bring these
 * sources to one shape, which buildCapabilityGroup prints up to a limit. Values are escaped as
 * they are written out.
 */
import { isRecord } from '@shared/json';
import type { LocalizedText } from '@shared/localizedText';
import { resolveLocalizedText } from '@window/services/i18n';
import { escapeXmlAttribute, escapeXmlText } from '@window/services/xmlText';

const MAX_DESCRIPTION_LENGTH = 300;
const MAX_SKILL_REFS = 12;
const MAX_INTEGRATION_REFS = 8;

/** What the prompt uses of a kit in the catalogue. */
interface CatalogueKit {
  id: string;
  name?: LocalizedText;
  description?: LocalizedText;
  skills?: { list?: { id: string; name?: LocalizedText }[] };
  mcpServers?: unknown;
  connectors?: unknown;
}

/** What the prompt uses of an installed kit. */
interface InstalledKit {
  skills?: { skillIds?: string[] } | null;
  mcpServers?: unknown;
  connectors?: unknown;
}

interface SelectedKits {
  /** In the order in which they were selected. */
  kitIds: readonly string[];
  marketplaceKits: readonly CatalogueKit[];
  installedKits: Readonly<Record<string, InstalledKit>>;
}

/** A skill, server or connector of a kit. */
interface KitCapabilityRef {
  id: string;
  name?: string;
  description?: string;
}

const HEAD = `## Selected kits for this turn
The user selected these kits as high-level capability bundles.
Use this metadata to answer questions about what the selected kit can do or what "this kit" refers to.
Treat listed skills, MCP servers, and connectors as internal evidence. Do not enumerate internal capabilities unless the user explicitly asks which skills, MCP servers, or connectors are included.
<selected_kits>`;

/** Tells the agent what the kits contain that the user has selected for a turn. Returns undefined without kits. */
export function buildSelectedKitContextPrompt({
  kitIds,
  marketplaceKits,
  installedKits,
}: SelectedKits): string | undefined {
  if (!kitIds.length) return undefined;
  const kits = kitIds.map(id =>
    describeKit(
      id,
      marketplaceKits.find(kit => kit.id === id),
      installedKits[id],
    ),
  );
  return [HEAD, ...kits, '</selected_kits>'].join('\n');
}

/**
 * Either source may be missing. An installed list wins even when it is empty, since only null or
 * undefined falls through to the catalogue's list.
 */
function describeKit(id: string, kit?: CatalogueKit, installed?: InstalledKit): string {
  const name = (kit?.name && resolveLocalizedText(kit.name)) || id;
  // Shortening comes before escaping, so the cut can't fall inside an escaped character. The
  // printed text may therefore be longer than the limit.
  const description = kit?.description && truncateText(resolveLocalizedText(kit.description));
  return [
    '  <kit>',
    `    <id>${escapeXmlText(id)}</id>`,
    `    <name>${escapeXmlText(name)}</name>`,
    ...(description ? [`    <description>${escapeXmlText(description)}</description>`] : []),
    ...buildCapabilityGroup('skills', 'skill', buildSkillRefs(kit, installed), MAX_SKILL_REFS),
    ...buildCapabilityGroup(
      'mcpServers',
      'mcpServer',
      normalizeIntegrationRefs(installed?.mcpServers ?? kit?.mcpServers),
      MAX_INTEGRATION_REFS,
    ),
    ...buildCapabilityGroup(
      'connectors',
      'connector',
      normalizeIntegrationRefs(installed?.connectors ?? kit?.connectors),
      MAX_INTEGRATION_REFS,
    ),
    '  </kit>',
  ].join('\n');
}

function buildSkillRefs(kit?: CatalogueKit, installed?: InstalledKit): KitCapabilityRef[] {
  const listed = kit?.skills?.list;
  // An empty catalogue list counts as none, so the installed ids step in and serve as names too.
  if (Array.isArray(listed) && listed.length) {
    return listed.map(({ id, name }) => ({ id, ...(name && { name: resolveLocalizedText(name) }) }));
  }
  return (installed?.skills?.skillIds ?? []).map(id => ({ id, name: id }));
}

/** Kits describe their servers in various ways. */
function normalizeIntegrationRefs(items: unknown): KitCapabilityRef[] {
  if (!Array.isArray(items)) return [];
  return items.map((item: unknown, index) => {
    if (typeof item === 'string') return { id: item, name: item };
    // Takes the first of these fields that holds a string. An item that is no record yields
    // nothing.
    const first = (...names: string[]) =>
      isRecord(item) ? names.map(name => item[name]).find(value => typeof value === 'string') : undefined;
    // The position, counted from 1, stands in for a missing id: a bare 7 in second place becomes
    // item-2.
    const id = first('id', 'name', 'serverId', 'connectorId') ?? `item-${index + 1}`;
    const name = first('name', 'displayName', 'title');
    const description = first('description', 'description_zh', 'description_en');
    return {
      id,
      ...(name && name !== id && { name }),
      ...(description && { description: truncateText(description) }),
    };
  });
}

/**
 * The count covers the whole list, and omitted tells how many the limit cut off: 14 skills with a
 * limit of 12 give count 14, omitted 2 and twelve lines.
 */
function buildCapabilityGroup(group: string, item: string, refs: KitCapabilityRef[], limit: number): string[] {
  if (!refs.length) return [`    <${group} count="0" />`];
  const omitted = refs.length > limit ? ` omitted="${refs.length - limit}"` : '';
  const lines = refs.slice(0, limit).map(({ id, name, description }) => {
    // Undefined and empty values get no attribute, which is why the next line can take each value
    // as present.
    const attributes = Object.entries({ id, name, description }).filter(([, value]) => value);
    return `      <${item}${attributes.map(([key, value]) => ` ${key}="${escapeXmlAttribute(value!)}"`).join('')} />`;
  });
  return [`    <${group} count="${refs.length}"${omitted}>`, ...lines, `    </${group}>`];
}

/**
 * A text of 300 characters stays whole; one of 301 keeps its first 300 and gets an ellipsis.
 */
const truncateText = (text: string) =>
  text.length > MAX_DESCRIPTION_LENGTH ? `${text.slice(0, MAX_DESCRIPTION_LENGTH)}…` : text;
