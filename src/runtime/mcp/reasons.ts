import { ErrorCode } from '@modelcontextprotocol/sdk/types.js';
import { errorText } from '@shared/errorText';

/** Why a server brings no tools. The window shows it in the user's language, and models read it in English. */
export interface Reason {
  en: string;
  zh: string;
}

const MAX_REASON_CHARS = 200;
const MAX_WORDS_CHARS = 298;

export const NO_TOOLS: Reason = { en: 'It has no tools.', zh: '它没有提供工具。' };
export const NO_ANSWER_YET: Reason = { en: 'It has not answered yet.', zh: '它还没有响应。' };
export const NO_PROTOCOL: Reason = { en: 'It does not speak the protocol', zh: '它不使用 MCP 协议' };
export const ENDLESS_MESSAGE: Reason = { en: 'It sent a message without end', zh: '它发送的消息没有尽头' };

export const tooManyTools = (count: number, room: number, taken: number): Reason => ({
  en: `It has ${count} tools, which are too many. An agent can have ${room} tools of servers, and ${taken} are taken.`,
  zh: `它有 ${count} 个工具，数量过多。智能体最多可以使用 ${room} 个服务器工具，已占用 ${taken} 个。`,
});

export const tooLongDescriptions = (chars: number): Reason => ({
  en: `The descriptions of its tools are too long for a request: ${chars} characters.`,
  zh: `它的工具说明太长，放不进一次请求：${chars} 个字符。`,
});

/** Says what a user can do about it, for the most common failures. */
export function startFailure(error: unknown, command = '', timeoutMs: number): Reason {
  const { code, cause, name } = Object(error) as { code?: unknown; cause?: unknown; name?: unknown };
  if (code === 'ENOENT') return { en: `The program "${command}" was not found`, zh: `找不到程序“${command}”` };
  if (code === ErrorCode.ConnectionClosed) {
    return { en: 'The program ended before it could be used', zh: '程序还没准备好就退出了' };
  }
  if (code === ErrorCode.RequestTimeout) {
    const seconds = timeoutMs / 1_000;
    return { en: `It did not answer within ${seconds} seconds`, zh: `它在 ${seconds} 秒内没有响应` };
  }
  if (code === 401) {
    return {
      en: '401: the server wants a sign-in. If it accepts a key, add that as a header',
      zh: '401：服务器要求登录。如果它接受密钥，请把密钥添加为请求头',
    };
  }
  if (code === 404 || code === 405) {
    return { en: `${code}: there is no MCP server at this address`, zh: `${code}：这个地址没有 MCP 服务器` };
  }
  if (Number(code) >= 400) {
    const words = errorText(error).replace(/^.*?(endpoint|status code)[^:]*:?\s*/s, '');
    return withLastWords(
      { en: `The server reports the error ${code}`, zh: `服务器报告错误 ${code}` },
      words,
      text => text,
    );
  }
  // Its message is a long list of what was expected where.
  if (name === 'ZodError' || name === '$ZodError') return NO_PROTOCOL;
  if (cause) return { en: `It cannot be reached: ${errorText(cause)}`, zh: `无法连接：${errorText(cause)}` };
  return { en: errorText(error), zh: errorText(error) };
}

/** Adds what the program said before it ended. `clean` removes secrets: the reason is stored in conversations. */
export function withLastWords({ en, zh }: Reason, lastWords: string, clean: (text: string) => string): Reason {
  // After an error, some programs list where it happened, which would push the error itself out.
  const words = lastWords.replace(/^\s+at .*\n?/gm, '').trim();
  const join = (reason: string) =>
    [clean(reason).slice(0, MAX_REASON_CHARS), clean(words).slice(-MAX_WORDS_CHARS)].filter(Boolean).join(': ');
  return { en: join(en), zh: join(zh) };
}
