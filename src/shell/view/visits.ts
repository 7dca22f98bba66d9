import type { CDPSession, Protocol } from 'puppeteer-core';

interface Visit {
  /** The entry in the history of the window, which all its frames share. */
  entry: number;
  url: string;
}

/** The history of one view. */
export class Visits {
  private readonly session: CDPSession;
  private readonly load: (url: string) => void;
  private readonly hearPage: () => Promise<unknown>;
  private visits: Visit[] = [];
  private position = -1;
  /** Where the page will be that is being loaded again. */
  private expected: number | undefined;
  private arrived: string[] = [];
  private last: Promise<unknown> = Promise.resolve();

  /** `hearPage` waits for an answer of the view's page. */
  constructor(session: CDPSession, load: (url: string) => void, hearPage: () => Promise<unknown>) {
    this.session = session;
    this.load = load;
    this.hearPage = hearPage;
  }

  get canGoBack(): boolean {
    return this.position > 0;
  }

  get canGoForward(): boolean {
    return this.position < this.visits.length - 1;
  }

  /** Called after each navigation of the view. */
  arrive(url: string): Promise<unknown> {
    this.arrived.push(url);
    this.last = this.last.then(() => this.note()).catch(() => undefined);
    return this.last;
  }

  /** Returns false if there is no such page. */
  async go(steps: number): Promise<boolean> {
    await this.last;
    const visit = this.visits[this.position + steps];
    if (!visit) return false;
    const { entries, currentIndex } = await this.session.send('Page.getNavigationHistory');
    const index = entries.findIndex(({ id }) => id === visit.entry);
    // Going there also takes back what other frames did in between.
    const between = entries.slice(Math.min(index, currentIndex) + 1, Math.max(index, currentIndex) + 1);
    const isOwn = ({ id }: { id: number }) => this.visits.some(({ entry }) => entry === id);
    if (index >= 0 && between.every(isOwn)) {
      await this.session.send('Page.navigateToHistoryEntry', { entryId: visit.entry });
      return true;
    }
    this.expected = this.position + steps;
    this.load(visit.url);
    return true;
  }

  private async note(): Promise<void> {
    let history: Protocol.Page.GetNavigationHistoryResponse | undefined;
    // An application may move on meanwhile, so several addresses can be new.
    for (let heard = 0; heard < this.arrived.length; ) {
      heard = this.arrived.length;
      // We hear of an arrival before the browser has noted it. Once the page answers, it has.
      await this.hearPage();
      history = await this.session.send('Page.getNavigationHistory');
    }
    if (!history) return;
    const { entries, currentIndex } = history;
    const urls = this.arrived.splice(0);
    const last = entries.findIndex(({ id }) => id === this.visits[this.position]?.entry);
    const fresh = last < 0 ? [] : entries.slice(last + 1, currentIndex);
    const before = fresh.slice(Math.max(0, fresh.length - urls.length + 1));
    for (const [index, { id }] of before.entries()) this.add({ entry: id, url: urls[index]! });
    this.add({ entry: entries[currentIndex]!.id, url: urls.at(-1)! });
  }

  private add(visit: Visit): void {
    const known = this.expected ?? this.visits.findIndex(({ entry }) => entry === visit.entry);
    this.expected = undefined;
    if (known < 0) this.visits.splice(this.position + 1, Number.POSITIVE_INFINITY, visit);
    else this.visits[known] = visit;
    this.position = known < 0 ? this.visits.length - 1 : known;
  }
}
