#pragma once

void ShowPreferencesDialog();  // returns when the user has closed it
