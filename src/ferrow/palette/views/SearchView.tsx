/*
 * Offers recent searches and example phrases while the input is empty, and ways to search for the
 * text once there is some, along with quick results. Each search ends in runSearch, which ignores
 * a call while an AI search is still running; the view disables its input and items for that time.
 * A quick result needs no search: it closes the palette and goes to its thread, switching the
 * mailbox first if the result names one.
 */
import { Clock, FileText, Mail, Quote, Search, Sparkles, TextSearch, User } from "lucide-react";
import { useState } from "react";
import { useNavigate } from "react-router";
import { toast } from "sonner";
import { showThread } from "../../core/address";
import { useIsAIEnabled } from "../../core/data/settings";
import { Command, CommandEmpty, CommandGroup, CommandItem, CommandList } from "../../core/kit/command";
import { Badge } from "../../core/kit/display";
import { loadRecentSearches } from "../../core/search/stored-searches";
import { useActivateMailbox } from "../../frame/active-mailbox";
import { changePalette, closePalette, showView, usePalette } from "../palette-state";
import { type QuickResult, quickResults, useQuickResultPool } from "../quick-results";
import { textTerm } from "../search-filters";
import { runSearch, useIsSearching } from "../searching";
import { InputBar } from "./bars";

/**
 * With AI off, these are searched for as the plain words they are.
 */
const EXAMPLES = [
  "emails from anna",
  "emails from last week",
  "unread emails with attachments",
  "emails about meeting",
  "emails from december 2023",
];

const suggestionsFor = (text: string, isAIEnabled: boolean) => [
  { icon: Search, label: `Search for "${text}"`, search: text, withAi: isAIEnabled },
  { icon: Quote, label: `Exact match: "${text}"`, search: text },
  ...(text.includes("@") ? [{ icon: User, label: `From: ${text}`, search: textTerm("from", text) }] : []),
  { icon: FileText, label: `Subject contains: "${text}"`, search: textTerm("subject", text) },
  { icon: TextSearch, label: `Body contains: "${text}"`, search: `"${text}"` },
];

/**
 * Hooks may run only during a render, so this one takes what it needs there and gives back a
 * function for the later click.
 */
function useOpenQuickResult() {
  const navigate = useNavigate();
  const activateMailbox = useActivateMailbox();
  return async ({ threadId, connectionId }: QuickResult) => {
    // The palette closes before anything is awaited, so a failure has to be told by a toast rather
    // than in this view.
    closePalette();
    try {
      // The switch is awaited so that the navigation to the thread starts only once it is done. If
      // it fails, the catch is reached and no navigation happens. A result without a connection
      // skips this and opens in the mailbox that is active.
      if (connectionId) {
        showThread(null);
        await activateMailbox(connectionId);
      }
      // URLSearchParams escapes the id, so that "a&b" becomes threadId=a%26b and stays one
      // parameter.
      navigate(`/mail/inbox?${new URLSearchParams({ threadId })}`);
    } catch (error) {
      console.error("Error navigating to thread:", error);
      toast.error("Failed to open email");
    }
  };
}

export function SearchView() {
  const { searchText: text } = usePalette();
  const isAIEnabled = useIsAIEnabled();
  const isSearching = useIsSearching();
  const results = quickResults(useQuickResultPool(), text);
  const open = useOpenQuickResult();
  /** Enter searches for what was typed, unless the arrow keys have picked an item since. */
  const [pickedFor, setPickedFor] = useState<string>();
  // What was typed, a recent search and an example all follow the AI setting.
  const search = (words: string) => runSearch(words, isAIEnabled);

  // The example goes into the input as if typed, since runSearch does not fill it. If the AI
  // search fails, the palette stays open with the phrase there to edit or retry.
  function tryExample(example: string) {
    changePalette({ searchText: example });
    search(example);
  }

  // pickedFor keeps the text at which an arrow key was last pressed, so it needs no reset. An
  // arrow at "ann" leaves Enter to the menu; typing on to "anna" makes the two differ, and Enter
  // searches again. Blank text never searches, and Enter then goes to the highlighted item.
  return (
    <Command
      label="Search Emails"
      onKeyDown={({ key }) => ["ArrowUp", "ArrowDown"].includes(key) && setPickedFor(text)}
    >
      <InputBar
        onBack={() => showView("main")}
        onEnter={text.trim() && pickedFor !== text ? () => search(text) : undefined}
        isBusy={isSearching}
      />
      <CommandList>
        <CommandEmpty>Type to search your emails...</CommandEmpty>
        <CommandGroup heading="Recent Searches">
          {(text ? [] : loadRecentSearches()).map((recent) => (
            <CommandItem
              key={recent}
              value={`recent "${recent}"`}
              icon={Clock}
              disabled={isSearching}
              onSelect={() => search(recent)}
            >
              <span className="truncate">{recent}</span>
            </CommandItem>
          ))}
        </CommandGroup>
        <CommandGroup heading="Quick Results">
          {results.map((result) => (
            <CommandItem
              key={result.id}
              value={`result ${result.id}`}
              icon={Mail}
              disabled={isSearching}
              onSelect={() => open(result)}
            >
              <div className="min-w-0">
                <div className="truncate">{result.subject || "No Subject"}</div>
                <div className="truncate text-faint text-xs">
                  {result.sender.name || result.sender.email || "Unknown sender"} - {result.title}
                </div>
              </div>
            </CommandItem>
          ))}
        </CommandGroup>
        <CommandGroup heading="Search Suggestions">
          {(text.trim() ? suggestionsFor(text, isAIEnabled) : []).map(
            ({ icon, label, search, withAi = false }) => (
              <CommandItem
                key={label}
                value={label}
                icon={icon}
                disabled={isSearching}
                onSelect={() => runSearch(search, withAi)}
              >
                <span className="mr-auto truncate">{label}</span>
                {withAi && <Badge variant="outline">Smart Search</Badge>}
              </CommandItem>
            ),
          )}
        </CommandGroup>
        <CommandGroup heading="Try Natural Language">
          {(text ? [] : EXAMPLES).map((example) => (
            <CommandItem
              key={example}
              value={example}
              icon={Sparkles}
              disabled={isSearching}
              onSelect={() => tryExample(example)}
            >
              {example}
            </CommandItem>
          ))}
        </CommandGroup>
      </CommandList>
    </Command>
  );
}
