/*
 * Puts scripted answers into the format of the Gemini API, streamed or whole. Each streamed piece
 * is a complete response with its own list of parts, so nothing has to be opened, closed or
 * remembered between calls. Both ways share the mapping of tool calls, finish reasons and usage.
 */
import { type Answer, type Dialect, type Finish, sse, type Usage } from './turns';

/**
 * Tool calls end with `STOP` as well. A client knows them by their `functionCall` parts.
 */
const finishReasons: Record<Finish, string> = {
  stop: 'STOP',
  toolCalls: 'STOP',
  length: 'MAX_TOKENS',
  contentFilter: 'SAFETY',
};

/**
 * `promptTokenCount` includes the cached tokens: an input of 100 with 30 cached and an output of
 * 20 gives 100, 30, 20 and a total of 120.
 */
const usageOf = ({ input, output, cached = 0 }: Usage) => ({
  promptTokenCount: input,
  cachedContentTokenCount: cached,
  candidatesTokenCount: output,
  totalTokenCount: input + output,
});

/** This kind of provider sends arguments as an object: broken JSON cannot occur. */
const functionCall = ({ name, input, signature }: Answer['tools'][number]) => ({
  functionCall: { name, args: JSON.parse(input) },
  ...(signature && { thoughtSignature: signature }),
});

export const gemini: Dialect = {
  speech(modelVersion) {
    const parts = (...list: object[]) =>
      sse({ candidates: [{ index: 0, content: { role: 'model', parts: list } }], modelVersion });
    return {
      begin: () => '',
      text: text => parts({ text }),
      thinking: text => parts({ text, thought: true }),
      // The signature travels on a thought without text, so it adds nothing to what was said.
      signature: thoughtSignature => parts({ text: '', thought: true, thoughtSignature }),
      tool: call => parts(functionCall(call)),
      end: (finish, usage) =>
        sse({
          candidates: [{ index: 0, content: { role: 'model', parts: [] }, finishReason: finishReasons[finish] }],
          usageMetadata: usageOf(usage),
          modelVersion,
        }),
    };
  },
  whole: (modelVersion, { text, thinking, tools, finish, usage }) => ({
    candidates: [
      {
        index: 0,
        content: {
          role: 'model',
          parts: [
            ...(thinking ? [{ text: thinking, thought: true }] : []),
            ...(text ? [{ text }] : []),
            ...tools.map(functionCall),
          ],
        },
        finishReason: finishReasons[finish],
      },
    ],
    usageMetadata: usageOf(usage),
    modelVersion,
  }),
  // 429 is tested first, since it is below 500 too. So 404 gives `INVALID_ARGUMENT` and 503 gives
  // `INTERNAL`.
  error: (code, message) => ({
    error: {
      code,
      message,
      status: code === 429 ? 'RESOURCE_EXHAUSTED' : code < 500 ? 'INVALID_ARGUMENT' : 'INTERNAL',
    },
  }),
};
