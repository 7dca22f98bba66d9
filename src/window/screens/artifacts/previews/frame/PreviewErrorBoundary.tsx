/*
 * Catches errors thrown while a preview draws and shows the file's details with the reason in its
 * place. The error is kept in the state next to the content version it belongs to, so a new
 * version drops it and the children get another try.
 */
import type { Artifact } from '@window/services/artifacts';
import { Component, type ReactNode } from 'react';
import { FileInfoFallback } from './FileInfoFallback';
import { messageOf } from './useLoaded';

interface PreviewErrorBoundaryProps {
  artifact: Artifact;
  children: ReactNode;
}

interface PreviewErrorBoundaryState {
  version?: number;
  error?: string;
}

/** A file that breaks its preview costs this one place its picture, until the file changes. */
export class PreviewErrorBoundary extends Component<PreviewErrorBoundaryProps, PreviewErrorBoundaryState> {
  override state: PreviewErrorBoundaryState = {};

  static getDerivedStateFromError(error: unknown): Partial<PreviewErrorBoundaryState> {
    return { error: messageOf(error) };
  }

  /**
   * React calls this before each render, also the one after a caught error. The version is
   * unchanged then, so null comes back and the error stays.
   */
  static getDerivedStateFromProps({ artifact }: PreviewErrorBoundaryProps, { version }: PreviewErrorBoundaryState) {
    return artifact.contentVersion === version ? null : { version: artifact.contentVersion, error: undefined };
  }

  override componentDidCatch(error: unknown) {
    console.error(`Failed to show ${this.props.artifact.fileName ?? this.props.artifact.title}:`, error);
  }

  override render() {
    const { error } = this.state;
    return error === undefined ? (
      this.props.children
    ) : (
      <FileInfoFallback artifact={this.props.artifact} reason={error} />
    );
  }
}
