import { extractGatewayMessageText } from '@main/sync';
import { shouldSuppressHeartbeatText, stripTrailingSilentReplyToken } from '@shared/cowork/internalTraffic';
import { isRecord } from '@shared/json';

type GatewayMessage = Record<string, unknown>;

export interface ToolWork {
  hasToolWork: boolean;
  toolResultChars: number;
}

export function extractCurrentTurnAssistantText(history: unknown[]): string {
  return assistantTexts(history).join('\n\n');
}

export function extractLastAssistantSegmentInTurn(history: unknown[]): string {
  return assistantTexts(history).at(-1) ?? '';
}

/** Lists what the tool `message` has sent since the user's last prompt. A file sent twice is listed once. */
export function extractSentFilePathsFromHistory(history: unknown[]): string[] {
  const paths = currentTurn(history)
    .filter(isAssistant)
    .flatMap(toolCallsOf)
    .filter(call => call.name === 'message' && isRecord(call.arguments))
    .map(call => (call.arguments as GatewayMessage).filePath)
    .filter(path => typeof path === 'string')
    .map(path => path.trim())
    .filter(Boolean);
  return [...new Set(paths)];
}

export function inspectCurrentTurnToolWork(history: unknown[]): ToolWork {
  const work: ToolWork = { hasToolWork: false, toolResultChars: 0 };
  for (const message of currentTurn(history)) {
    const role = typeof message.role === 'string' ? message.role.trim() : '';
    if (role === 'tool' || role === 'toolResult') {
      work.hasToolWork = true;
      work.toolResultChars += extractGatewayMessageText(message).length;
    } else if (role === 'assistant' && toolCallsOf(message).length > 0) {
      work.hasToolWork = true;
    }
  }
  return work;
}

export function toolCallsOf(message: unknown): GatewayMessage[] {
  if (!isRecord(message) || !Array.isArray(message.content)) return [];
  return message.content.filter(isRecord).filter(block => block.type === 'toolCall');
}

function assistantTexts(history: unknown[]): string[] {
  return currentTurn(history)
    .filter(isAssistant)
    .map(message => stripTrailingSilentReplyToken(extractGatewayMessageText(message).trim()))
    .filter(text => text && !shouldSuppressHeartbeatText('assistant', text));
}

/** Returns the messages after the last one of the user, or all of them if there is none. */
function currentTurn(history: unknown[]): GatewayMessage[] {
  const start = history.findLastIndex(message => isRecord(message) && message.role === 'user');
  return history.slice(start + 1).filter(isRecord);
}

function isAssistant(message: GatewayMessage): boolean {
  return typeof message.role === 'string' && message.role.trim().toLowerCase() === 'assistant';
}
