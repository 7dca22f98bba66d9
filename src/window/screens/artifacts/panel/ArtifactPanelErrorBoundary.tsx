/*
 * Catches errors thrown while its children render and shows the message with a button to close the
 * panel. The error in its state decides which of the two is drawn.
 */
import { t } from '@window/services/i18n';
import { artifactSlice } from '@window/state/artifact';
import { store } from '@window/state/store';
import { Button } from '@window/widgets';
import { Component, type ReactNode } from 'react';

interface ArtifactPanelErrorBoundaryProps {
  sessionId: string;
  children: ReactNode;
}

/** A panel that fails costs nobody the conversation beside it. */
export class ArtifactPanelErrorBoundary extends Component<ArtifactPanelErrorBoundaryProps, { error?: Error }> {
  override state: { error?: Error } = {};

  /**
   * React calls this while rendering, so it only returns the new state. Logging waits for
   * componentDidCatch.
   */
  static getDerivedStateFromError(error: Error) {
    return { error };
  }

  override componentDidCatch(error: Error) {
    console.error('[ArtifactPanel] render error:', error);
  }

  override render() {
    const { error } = this.state;
    if (!error) return this.props.children;
    return (
      <div role="alert" className="flex h-full flex-col items-start gap-3 overflow-auto border-l bg-background p-5">
        <p className="font-medium">Artifact panel error</p>
        <pre className="font-mono text-small whitespace-pre-wrap text-text-secondary">{error.message}</pre>
        <Button onClick={this.close}>{t('close')}</Button>
      </div>
    );
  }

  /**
   * An arrow function keeps `this` when the button calls it.
   */
  private close = () => {
    const { sessionId } = this.props;
    store.dispatch(artifactSlice.actions.closePanel({ sessionId }));
    // Clearing the error lets the children be drawn again; otherwise the message would stay as
    // long as this component is mounted.
    this.setState({ error: undefined });
  };
}
