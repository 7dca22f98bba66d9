/** GitHub gives tokens for the Copilot API only to editors. */
export const COPILOT_EDITOR_HEADERS = {
  'Editor-Version': 'vscode/1.96.2',
  'Editor-Plugin-Version': 'copilot-chat/0.26.7',
  'User-Agent': 'GitHubCopilotChat/0.26.7',
};

/** Every request to the Copilot API needs these. */
export const COPILOT_API_HEADERS = {
  ...COPILOT_EDITOR_HEADERS,
  'Copilot-Integration-Id': 'vscode-chat',
  'Openai-Intent': 'conversation-panel',
};
