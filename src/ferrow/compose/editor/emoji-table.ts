/*
 * Finds an emoji by name, shortcode or emoticon, giving undefined for what the table lacks.
 */
import { emojis } from "@tiptap/extension-emoji";

export const emojiNamed = (name: string) =>
  emojis.find((item) => item.name === name || item.shortcodes.includes(name))?.emoji;

export const emojiOfEmoticon = (text: string) => emojis.find((item) => item.emoticons?.includes(text))?.emoji;
