export interface ConversationScreenProps {
  sessionId: string;
}

export function ConversationScreen(_props: ConversationScreenProps) {
  return null;
}
