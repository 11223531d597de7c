#pragma once
#include "runtime/windows/window.h"

/**
 * Who gets a scan. A scan is its characters and its Enter together, also when the scanner stalls between them. It arrives whole
 * at one place, or it is dropped with a beep. The first row that applies:
 *
 *     a message or question is open                        it waits for the answer, and then the next rows apply
 *     the control with the cursor, or its window, asks     that one gets it: onScan(), takeScans()
 *     a document is open here or below, and this is        it becomes the document's next line: addsScans().
 *       a product                                          Below another window it waits until that one is closed
 *     the same, and it is no product                       it is typed where the cursor is, if words belong there; an amount,
 *                                                          a date, a list or a button never gets it, and it waits for the
 *                                                          document
 *     any other window                                     it is typed where the cursor is
 */
namespace ui {

/**
 * What comes before Enter is offered as a barcode first. True: it was one, and the field keeps what it held. `fast`: no
 * hand types like that, and it is offered whole, also with letters that the field would not take.
 */
void onScan(Control& field, Hook<bool(const std::string& text, bool fast)> handler);
/** The window has fields for scans itself. What is meant for it while others cover it waits. */
void keepScans(Window& window, Hook<bool(const std::string&)> isProduct);
/** The same for a document's window: a scan that no control asked for is given to `add`. */
void addsScans(Window& window, Hook<bool(const std::string&)> isProduct, Hook<void(const std::string&)> add);
/**
 * In a window whose list is typed into: a scan led to no row. The figure that is typed next was meant for it, so that one
 * is refused with this sentence.
 */
void loseScan(Window& window, Label why);
/** Tells which code was read in vain, since this failed. */
void tellLost(const std::string& scan, const std::exception& error);
/** How many scans wait for a document, until the windows above it are closed. */
int waitingScans();
/** Whether the Enter that is being handled ended a scan that was typed where the cursor is. */
bool endsScan();
/** Whether the field with the cursor holds something that was not entered yet. */
bool isTyping(const Window& window);
/** Tells that a text is an amount, such as "10%", where a scan would only do harm. */
Control& amountAsText(Control& field);
/** Has the scans that `which` accepts typed into this window, although it covers a document. */
void takeScans(Window& window, Hook<bool(const std::string&)> which);

}  // namespace ui
