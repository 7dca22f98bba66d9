/** A question that follows the last answer so soon leaves the user no chance to do anything else. */
const CHAIN_MS = 300;
const MOST_IN_CHAIN = 4;
/** Even a question that the shell answers holds up the window's keys for a moment. */
const MOST_IGNORED = 40;

/** Notices when a page asks one question after the other. Each of them blocks the whole window. */
export class QuestionLimit {
  private answeredAt = Number.NEGATIVE_INFINITY;
  private following = 0;
  private silenced = false;
  private ignored = 0;

  /** Returns whether the user is asked. After too many questions the page can't ask any more. */
  ask(): boolean {
    if (!this.silenced) {
      this.following = performance.now() - this.answeredAt < CHAIN_MS ? this.following + 1 : 0;
      this.silenced = this.following >= MOST_IN_CHAIN;
    }
    if (this.silenced) this.ignored++;
    return !this.silenced;
  }

  /** Whether the page goes on asking although nobody hears it. */
  get isEndless(): boolean {
    return this.ignored > MOST_IGNORED;
  }

  answered(): void {
    this.answeredAt = performance.now();
  }

  /** Called when the user has gone to another page. */
  reset(): void {
    this.silenced = false;
    this.following = 0;
    this.ignored = 0;
  }
}
