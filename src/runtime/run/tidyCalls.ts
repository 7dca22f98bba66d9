import { RuntimeTool } from '@shared/runtime';
import type { AnswerSoFar } from '../models/call';
import { newCallId } from '../models/callIds';
import { meantInput } from './checkInput';
import type { RunScene } from './scene';

/** Normalises the tool calls of an answer. Returns inputs that are not a JSON object, by call id. */
export function tidyCalls({ transcript, tools }: RunScene, answer: AnswerSoFar): Map<string, string> {
  const brokenInputs = new Map<string, string>();
  const ids = new Set<string>();
  for (const block of answer.content) {
    if (block.type !== 'toolCall') continue;
    const name = block.name.toLowerCase();
    const tool = tools.find(tool => tool.name === block.name) ?? tools.find(tool => tool.name.toLowerCase() === name);
    const broken = answer.brokenInputs.get(block.id);
    // Results are matched to calls by id, so a repeated id is replaced.
    const isRepeated = !block.id || ids.has(block.id) || transcript.hasCall(block.id);
    // The workbench finds the helpers of all conversations by this id, but some models count from zero in each.
    const isHelperId = tool?.name === RuntimeTool.SessionsSpawn;
    if (isRepeated || isHelperId) block.id = newCallId();
    ids.add(block.id);
    if (broken !== undefined) brokenInputs.set(block.id, broken);

    if (!tool) continue;
    block.name = tool.name;
    if (broken === undefined) block.arguments = meantInput(tool.parameters, block.arguments);
  }
  return brokenInputs;
}
