/*
 * Listens for dragged files on the page around the composer and passes dropped ones to onDrop. One
 * function, listen, filters the events and calls the handler named after the event's type.
 */
import { type RefObject, useEffect, useRef, useState } from 'react';

/** Takes files that are dropped anywhere on the composer's page. Returns whether some are held over it. */
export function useFileDrop(composer: RefObject<HTMLElement | null>, onDrop: (files: File[]) => void): boolean {
  const [isDraggedOver, setIsDraggedOver] = useState(false);
  // Lets the listeners, which are registered once, call the callback of the latest render.
  const latestOnDrop = useRef(onDrop);
  latestOnDrop.current = onDrop;

  useEffect(() => {
    // Outside a "main" element, the composer itself is the drop area.
    const page = composer.current!.closest<HTMLElement>('main') ?? composer.current!;
    const listeners: Record<string, (event: DragEvent) => void> = {
      dragover(event) {
        // Without this, the browser would not permit a drop here.
        event.preventDefault();
        setIsDraggedOver(true);
      },
      dragleave({ relatedTarget }) {
        // The event also fires between elements inside the page. Only a target outside it, or
        // null, ends the state.
        if (!page.contains(relatedTarget as Node | null)) setIsDraggedOver(false);
      },
      drop(event) {
        event.preventDefault();
        event.stopPropagation();
        setIsDraggedOver(false);
        latestOnDrop.current([...event.dataTransfer!.files]);
      },
    };
    const listen = (event: DragEvent) => {
      // Dragged text carries no "Files" type and keeps the browser's own behaviour.
      if (event.dataTransfer?.types.includes('Files')) listeners[event.type]!(event);
    };
    for (const name of Object.keys(listeners)) page.addEventListener(name as 'drop', listen);
    return () => {
      for (const name of Object.keys(listeners)) page.removeEventListener(name as 'drop', listen);
    };
  }, [composer]);

  return isDraggedOver;
}
