/*
 * Translates between the program's marketplace and the registry's web interface, without sending
 * anything itself. A query becomes an address, either of a search or of a list sorted by
 * downloads, and the text of the answer becomes a page of skills. The two kinds of answer differ
 * in shape, so the reader must be told which one was asked for; `searchTextOf` gives the answer to
 * that for both sides.
 */
import { trimmedText } from '@shared/cowork/text';
import { isRecord, parseJson, recordOf } from '@shared/json';
import {
  type ClawHubMarketplacePage,
  type ClawHubMarketplaceQuery,
  type MarketplaceSkill,
  SkillMarketplaceSource,
} from '@shared/skills/marketplace';
import { getClawHubUrl } from './clawHubUrl';

/**
 * Used when no limit is given, and also the highest limit that is asked for.
 */
const CLAWHUB_MARKETPLACE_PAGE_SIZE = 50;
const MAX_QUERY_LENGTH = 200;
/**
 * The first character must be a letter or digit, which rules out `..` and `-a`; a slash is not
 * allowed anywhere.
 */
const SLUG = /^[A-Za-z0-9][\w.-]*$/;

type Fields = Record<string, unknown>;

/** Returns the text that is searched for, or an empty one to browse. */
export const searchTextOf = ({ query }: ClawHubMarketplaceQuery) => trimmedText(query).slice(0, MAX_QUERY_LENGTH);

export function buildClawHubMarketplaceUrl(query: ClawHubMarketplaceQuery): string {
  // A missing or infinite limit becomes 0, and 0 then stands for the full page size. So 7.9 asks
  // for 7 and 0.5 for 50.
  const wanted = Number.isFinite(query.limit) ? Math.floor(query.limit!) : 0;
  const limit = Math.min(Math.max(wanted || CLAWHUB_MARKETPLACE_PAGE_SIZE, 1), CLAWHUB_MARKETPLACE_PAGE_SIZE);
  const parameters = new URLSearchParams({ limit: `${limit}` });
  const text = searchTextOf(query);
  if (text) {
    parameters.set('q', text);
    return `${getClawHubUrl()}/api/v1/search?${parameters}`;
  }
  parameters.set('sort', 'downloads');
  // Reached when browsing; a search returns above and ignores the cursor.
  const cursor = trimmedText(query.cursor);
  if (cursor) parameters.set('cursor', cursor);
  return `${getClawHubUrl()}/api/v1/skills?${parameters}`;
}

/** Reads an answer of the registry. Leaves out entries that can't be installed. */
export function parseClawHubMarketplacePage(data: string, isSearch: boolean): ClawHubMarketplacePage {
  const page = parseJson(data);
  if (!isRecord(page)) throw new Error('Invalid ClawHub response');
  const items = isSearch ? page.results : page.items;
  if (!Array.isArray(items)) throw new Error('Invalid ClawHub skill list');
  const nextCursor = isSearch ? '' : trimmedText(page.nextCursor);
  // An entry that `toSkill` rejects becomes an empty list, which `flatMap` removes. An empty
  // cursor becomes null, meaning that there is no next page.
  return { skills: items.filter(isRecord).flatMap(item => toSkill(item) ?? []), nextCursor: nextCursor || null };
}

function toSkill(item: Fields): MarketplaceSkill | undefined {
  const native = isRecord(item.native) ? item.native : undefined;
  // Results of a search have most of their fields one level deeper.
  const inner = isRecord(native?.skill) ? native.skill : item;
  // Tries both levels for one name before going on to the next name, so an inner `summary` beats
  // an outer `description`.
  const first = (...names: string[]) =>
    names.flatMap(name => [trimmedText(item[name]), trimmedText(inner[name])]).find(Boolean);

  const slug = first('slug');
  if (!slug || !SLUG.test(slug)) return undefined;
  const author = trimmedText(item.ownerHandle) || trimmedText(native?.ownerHandle);
  const name = first('displayName') || slug;
  // The first value that is neither null nor undefined decides, even if it turns out not to be
  // usable text; then the version is `0.0.0`. Tags count just for entries without `native`.
  const version =
    item.version ??
    recordOf(item.latestVersion).version ??
    recordOf(native?.latestVersion).version ??
    recordOf(inner.latestVersion).version ??
    (native ? undefined : recordOf(inner.tags).latest);
  // The author `x y` and the slug `a` give `/skills/x%20y/a`; without an author it is `/skills/a`.
  const url = `${getClawHubUrl()}/skills/${[author, slug].filter(Boolean).map(encodeURIComponent).join('/')}`;
  // Used just as a path below the registry. A full address is ignored and replaced by the one
  // built above.
  const page = trimmedText(item.canonicalUrl);
  return {
    id: slug,
    name,
    description: first('summary', 'description') || name,
    tags: [SkillMarketplaceSource.ClawHub],
    url,
    version: trimmedText(version) || '0.0.0',
    source: { from: 'ClawHub', url: page.startsWith('/') ? getClawHubUrl() + page : url, ...(author && { author }) },
  };
}
