/*
 * Gives the model its name and its working directory.
 */
import type { AgentSettings } from '../config/agent';

export async function systemPrompt({ agent, cwd }: { agent: AgentSettings; cwd: string }): Promise<string> {
  return `You are ${agent.name}. You work in ${cwd}.`;
}
