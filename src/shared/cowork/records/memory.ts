import type { ContinuityCapsuleSource } from '../enums';

export interface CoworkUserMemory {
  id: string;
  text: string;
  confidence: number;
  isExplicit: boolean;
  status: 'created' | 'stale' | 'deleted';
  createdAt: number;
  updatedAt: number;
  lastUsedAt: number | null;
}

/** An entry of the main agent's memory file. The file stores nothing else about it. */
export interface CoworkMemoryEntry {
  /** Derived from the text, so it changes with it. */
  id: string;
  text: string;
  /** The heading it stands under. */
  section?: string;
}

export interface CoworkUserMemoryStats {
  total: number;
  created: number;
  stale: number;
  deleted: number;
  explicit: number;
  implicit: number;
}

export interface CoworkPastConversation {
  sessionId: string;
  title: string;
  updatedAt: number;
  url: string;
  human: string;
  assistant: string;
}

/** A summary of what a session is working on. It survives when the model's context is compacted. */
export interface CoworkContinuityCapsule {
  version: 1;
  sessionId: string;
  revision: number;
  updatedAt: number;
  lastSource: ContinuityCapsuleSource;
  lastSourceMessageId?: string;
  lastCompactedAt?: number;
  currentObjective?: string;
  /** Absent in records from earlier versions. */
  recentUserRequests?: string[];
  userConstraints: string[];
  decisions: string[];
  completedFacts: string[];
  recentActions: string[];
  touchedFiles: { path: string; reason?: string }[];
  keySymbols: string[];
  verification: string[];
  nextSteps: string[];
  recentFailures: { command?: string; summary: string }[];
  activeCapabilities: { kind: 'skill' | 'kit'; id: string; name?: string }[];
  openQuestions: string[];
}

export interface CoworkForkCompactionSummary {
  summary: string;
  sessionKey: string;
  checkpointId?: string;
  reason?: string;
  createdAt?: number;
  tokensBefore?: number;
  tokensAfter?: number;
  truncated?: true;
}
