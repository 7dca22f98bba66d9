/*
 * Puts the operations of several modules behind one object. Each operation is a plain function
 * that takes a StoreContext as its first argument, and bind fills that argument in, so callers
 * pass only the rest. The context is created once per store, which gives all operations the same
 * queries, credentials and map of unstored statuses. A new operation needs a function in its
 * module and one bound field here.
 */
import { ensureContinuityCapsuleTable } from '@main/storage';
import type Database from 'better-sqlite3';
import * as agents from './agents';
import * as config from './config';
import { type CoworkStoreOptions, createStoreContext, type StoreContext } from './context';
import * as capsules from './forks/capsules';
import * as forks from './forks/forks';
import * as memories from './memories/userMemories';
import * as messageReplacement from './messages/messageReplacement';
import * as messages from './messages/messages';
import { getSessionMessageRailIndex } from './messages/railIndex';
import * as childSessions from './sessions/childSessions';
import * as pastConversations from './sessions/pastConversations';
import * as sessionList from './sessions/sessionList';
import * as sessions from './sessions/sessions';
import * as userPlugins from './userPlugins';

/**
 * All access to cowork data in the main database. Every operation is synchronous, and errors of the database are
 * thrown. The modules beside this file contain the operations.
 */
export class CoworkStore {
  /**
   * The map of unstored statuses lives in this object, so two stores over the same database don't
   * see each other's entries.
   */
  private readonly context: StoreContext;

  constructor(db: Database.Database, options: CoworkStoreOptions = {}) {
    this.context = createStoreContext(db, options);
    // Forking reads the capsule table inside its transaction, so without the table every fork
    // would fail. In the constructor this step comes before any operation that a caller can reach.
    ensureContinuityCapsuleTable(db);
  }

  /**
   * These fields are set before the constructor's body runs, while the context is still undefined.
   * That works only because bind reads the context when an operation is called, not when it is
   * bound. As each field holds a function of its own, it can also be handed on as a callback
   * without losing the store.
   */
  readonly createSession = this.bind(sessions.createSession);
  readonly getSession = this.bind(sessions.getSession);
  readonly updateSession = this.bind(sessions.updateSession);
  readonly setSessionPinned = this.bind(sessions.setSessionPinned);
  readonly deleteSession = this.bind(sessions.deleteSession);
  readonly deleteSessions = this.bind(sessions.deleteSessions);
  readonly getSessionIdByClaudeSessionId = this.bind(sessions.getSessionIdByClaudeSessionId);
  readonly settleInterruptedSessions = this.bind(sessions.settleInterruptedSessions);

  readonly listSessions = this.bind(sessionList.listSessions);
  readonly countSessions = this.bind(sessionList.countSessions);
  readonly searchSessions = this.bind(sessionList.searchSessions);
  readonly countSearchSessions = this.bind(sessionList.countSearchSessions);
  readonly listRecentCwds = this.bind(sessionList.listRecentCwds);
  readonly listSessionCwds = this.bind(sessionList.listSessionCwds);
  readonly listRecentSessionCwds = this.bind(sessionList.listRecentSessionCwds);

  readonly addMessage = this.bind(messages.addMessage);
  readonly insertMessageBeforeId = this.bind(messages.insertMessageBeforeId);
  readonly updateMessage = this.bind(messages.updateMessage);
  readonly deleteMessage = this.bind(messages.deleteMessage);
  readonly getMessage = this.bind(messages.getMessage);
  readonly getSessionMessages = this.bind(messages.getSessionMessages);
  readonly getSessionMessagesFrom = this.bind(messages.getSessionMessagesFrom);
  readonly getPagedSessionMessages = this.bind(messages.getPagedSessionMessages);
  readonly countSessionMessages = this.bind(messages.countSessionMessages);
  readonly getRecentConversationMessages = this.bind(messages.getRecentConversationMessages);
  readonly getLatestTexts = this.bind(messages.getLatestTexts);
  readonly getLatestBeginnings = this.bind(messages.getLatestBeginnings);
  readonly getAllConversationMessages = this.bind(messages.getAllConversationMessages);
  readonly getLatestMessageByType = this.bind(messages.getLatestMessageByType);
  readonly getSessionMessageRailIndex = this.bind(getSessionMessageRailIndex);
  readonly replaceConversationMessages = this.bind(messageReplacement.replaceConversationMessages);
  readonly replaceSessionMessages = this.bind(messageReplacement.replaceSessionMessages);
  readonly extendConversation = this.bind(messageReplacement.extendConversation);

  /**
   * Besides errors of the database, this throws for an unknown session, an unknown fork point and
   * a running session, in each case before it writes.
   */
  readonly forkSession = this.bind(forks.forkSession);
  /**
   * Comes from the fork module because it uses the same lookup as a fork point. The message has to
   * belong to the given session, otherwise the result is null.
   */
  readonly getMessageTimestamp = this.bind(forks.getMessageTimestamp);
  /**
   * Null can mean that the session has no capsule or that the stored one is corrupt; the second
   * case also logs a warning.
   */
  readonly getContinuityCapsule = this.bind(capsules.getContinuityCapsule);
  readonly upsertContinuityCapsule = this.bind(capsules.upsertContinuityCapsule);

  /**
   * Returns a complete config, with defaults where nothing is stored, while setConfig accepts any
   * part of one. A caller can therefore save a single field, or read everything, change a field
   * and save it all.
   */
  readonly getConfig = this.bind(config.getConfig);
  /**
   * Can fail for a reason outside the database: a new embedding key is refused when it can't be
   * encrypted, and then none of the other fields is saved either.
   */
  readonly setConfig = this.bind(config.setConfig);
  readonly getAppLanguage = this.bind(config.getAppLanguage);

  readonly createOrReviveUserMemory = this.bind(memories.createOrReviveUserMemory);
  readonly listUserMemories = this.bind(memories.listUserMemories);
  readonly updateUserMemory = this.bind(memories.updateUserMemory);
  readonly deleteUserMemory = this.bind(memories.deleteUserMemory);
  readonly getUserMemoryStats = this.bind(memories.getUserMemoryStats);
  readonly autoDeleteNonPersonalMemories = this.bind(memories.autoDeleteNonPersonalMemories);

  readonly getAgent = this.bind(agents.getAgent);
  readonly listAgents = this.bind(agents.listAgents);
  readonly createAgent = this.bind(agents.createAgent);
  readonly updateAgent = this.bind(agents.updateAgent);
  readonly reorderAgents = this.bind(agents.reorderAgents);
  readonly deleteAgent = this.bind(agents.deleteAgent);
  readonly backfillEmptyAgentModels = this.bind(agents.backfillEmptyAgentModels);
  readonly listSessionIdsByAgent = this.bind(agents.listSessionIdsByAgent);

  readonly upsertSubagentChildSession = this.bind(childSessions.upsertSubagentChildSession);

  readonly listUserPlugins = this.bind(userPlugins.listUserPlugins);
  readonly getUserPlugin = this.bind(userPlugins.getUserPlugin);
  readonly addUserPlugin = this.bind(userPlugins.addUserPlugin);
  readonly removeUserPlugin = this.bind(userPlugins.removeUserPlugin);
  readonly setUserPluginEnabled = this.bind(userPlugins.setUserPluginEnabled);
  readonly getUserPluginConfig = this.bind(userPlugins.getUserPluginConfig);
  readonly setUserPluginConfig = this.bind(userPlugins.setUserPluginConfig);

  readonly conversationSearch = this.bind(pastConversations.conversationSearch);
  readonly recentChats = this.bind(pastConversations.recentChats);

  /**
   * Args is whatever follows the store in the operation's signature, so the types that callers see
   * come straight from the modules and don't have to be repeated here.
   */
  private bind<Args extends unknown[], Result>(operation: (store: StoreContext, ...args: Args) => Result) {
    // An arrow function keeps this bound to the store however the field is called.
    return (...args: Args): Result => operation(this.context, ...args);
  }
}
