/*
 * Asks the user over HTTP whether a session may use an application, and turns any outcome but a
 * clear yes into an error. `need` looks through the remembered grants first and otherwise goes
 * through `ask`, which posts one question with two labels. Grants stay in memory and refusals are
 * not kept, so after a no the next call asks again.
 */
import { isRecord } from '@shared/json';

/** The workbench gives up after two minutes. */
const WAIT_MS = 130_000;

const TEXTS = {
  zh: {
    question: (app: string) => `允许智能体使用“${app}”吗？它会看到这个应用的内容，并可以点击和输入。`,
    yes: '允许',
    no: '不允许',
  },
  en: {
    question: (app: string) =>
      `May the agent use ${app}? It sees what the application shows, and can click and type in it.`,
    yes: 'Allow',
    no: 'Do not allow',
  },
};

interface ConsentOptions {
  url: string;
  secret: string;
  language?: string;
}

/** Remembers which applications the user has allowed to a session. Each one is asked for once. */
export class Consent {
  private readonly allowed = new Set<string>();

  constructor(private readonly options: ConsentOptions) {}

  /** Throws unless the user says yes. No answer is a no. */
  async need(app: { id: string; name: string }, sessionKey: string | undefined): Promise<void> {
    // As JSON the pair stays unambiguous, whatever characters the session key or the id contains.
    const right = JSON.stringify([sessionKey, app.id]);
    if (this.allowed.has(right)) return;
    // Without a session key there is nobody to ask, so the use is refused at once.
    if (!sessionKey || !(await this.ask(app.name, sessionKey))) {
      throw new Error(`The user does not allow the use of ${app.name}. Leave it alone, and say so.`);
    }
    this.allowed.add(right);
  }

  private async ask(app: string, sessionKey: string): Promise<boolean> {
    const { url, secret, language } = this.options;
    const { question: ask, yes, no } = TEXTS[language === 'zh' ? 'zh' : 'en'];
    const question = ask(app);
    try {
      const response = await fetch(url, {
        method: 'POST',
        headers: { 'content-type': 'application/json', 'x-mcp-bridge-secret': secret },
        body: JSON.stringify({ questions: [{ question, options: [{ label: yes }, { label: no }] }], sessionKey }),
        signal: AbortSignal.timeout(WAIT_MS),
      });
      // The answer is looked up by the full text of the question, so that must be the very string
      // that was sent.
      const answer: unknown = await response.json();
      return (
        isRecord(answer) && answer.behavior === 'allow' && isRecord(answer.answers) && answer.answers[question] === yes
      );
    } catch {
      return false;
    }
  }
}
