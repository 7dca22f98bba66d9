export { ConversationScreen, type ConversationScreenProps } from './ConversationScreen';
