/*
 * Wraps the browser's speech recognition in a hook that hands over the recognised text and tells
 * whether it is listening. Each call of listen makes a new recognition, kept in a ref until it
 * ends, so that unmounting can stop it. Its handlers outlive the render that set them, which is
 * why the callback is read through a ref.
 */
import { useEffect, useRef, useState } from "react";
import { useToast } from "@/core/ui";

interface Recognition {
  lang: string;
  continuous: boolean;
  interimResults: boolean;
  onresult: ((event: { results: ArrayLike<ArrayLike<{ transcript: string }>> }) => void) | null;
  onerror: (() => void) | null;
  onend: (() => void) | null;
  start(): void;
  abort(): void;
}

type RecognitionClass = new () => Recognition;

function findRecognition() {
  const platform = window as {
    SpeechRecognition?: RecognitionClass;
    webkitSpeechRecognition?: RecognitionClass;
  };
  return platform.SpeechRecognition ?? platform.webkitSpeechRecognition;
}

/** Turns one stretch of speech into text. */
export function useDictation(onText: (text: string) => void) {
  const toast = useToast();
  const [listening, setListening] = useState(false);
  const running = useRef<Recognition>(null);
  const latest = useRef(onText);
  // Set on every render, so a result that arrives late reaches the current callback and not the
  // one from when listening began.
  latest.current = onText;

  useEffect(
    () => () => {
      const recognition = running.current;
      if (!recognition) return;
      // The handlers go first: events that follow the abort would otherwise show an error or set
      // state after unmounting.
      recognition.onresult = recognition.onerror = recognition.onend = null;
      recognition.abort();
    },
    [],
  );

  function listen() {
    const Recognition = findRecognition();
    if (!Recognition) {
      toast.error("当前浏览器不支持语音转文字，请使用 Chrome、Edge 或桌面客户端");
      return;
    }
    const recognition = new Recognition();
    recognition.lang = "zh-CN";
    recognition.continuous = false;
    recognition.interimResults = false;
    recognition.onresult = ({ results }) => {
      const text = Array.from(results, (result) => result[0]?.transcript ?? "").join("");
      // A result of nothing but spaces is dropped.
      if (text.trim()) latest.current(text.trim());
    };
    recognition.onerror = () => toast.error("语音识别未完成，请检查麦克风权限后重试");
    recognition.onend = () => {
      running.current = null;
      setListening(false);
    };
    running.current = recognition;
    setListening(true);
    try {
      recognition.start();
    } catch {
      // A recognition that never started may send no end event, so the state is reset here.
      running.current = null;
      setListening(false);
      toast.error("无法启动语音输入，请稍后重试");
    }
  }

  return { listening, listen };
}
