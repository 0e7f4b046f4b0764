import { useEffect, useRef } from "react";
import { useNavigate } from "react-router";
import { OPEN_ASSISTANT, useAssistantPrompt } from "@/core/navigation";

/** Leads to the agent workspace when a card or a page has something for it. */
export function AssistantRequests() {
  const navigate = useNavigate();
  const latest = useRef(navigate);
  latest.current = navigate;

  useEffect(() => {
    const open = (event: Event) => {
      const { prompt } = (event as CustomEvent<{ prompt?: unknown } | null>).detail ?? {};
      if (typeof prompt === "string") useAssistantPrompt.setState({ prompt });
      latest.current("/agent");
    };
    window.addEventListener(OPEN_ASSISTANT, open);
    return () => window.removeEventListener(OPEN_ASSISTANT, open);
  }, []);

  return null;
}
